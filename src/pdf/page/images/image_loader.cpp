/*
 * Fetches an image's pixels from the cache or decodes them in steps. Start and Continue both hand
 * the decoder's progress to Proceed, which at the end takes the pixels, offers the result to the
 * cache and frees the decoder. source_ therefore exists only while decoding is under way, and
 * Continue answers false without it.
 */
#include "pdf/page/images/image_loader.h"

#include "pdf/page/cache/page_image_cache.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/images/pdf_image_source.h"

CJXQPDF_ImageLoader::CJXQPDF_ImageLoader() = default;

CJXQPDF_ImageLoader::~CJXQPDF_ImageLoader() = default;

bool CJXQPDF_ImageLoader::Start(const CJXQPDF_ImageObject& object, CJXQPDF_PageImageCache* cache,
                                const pdf::ImageRequest& request, std::optional<size_t> cache_limit) {
  // A loader can be started again, so the previous result and decoder are dropped first.
  result_ = {};
  source_.reset();
  image_ = object.image;
  request_ = request;
  cache_limit_ = cache_limit;
  const CJXQPDF_Stream* stream = object.GetSourceStream();
  if (!stream) return false;

  cache_ = cache && cache->IsUsable(stream) ? cache : nullptr;
  if (std::optional<pdf::DecodedImage> kept = cache_ ? cache_->Find(stream, request) : std::nullopt) {
    result_ = std::move(*kept);
    return false;
  }
  source_ = std::make_unique<CJXQPDF_DIBSource>();
  return Proceed(source_->StartLoad(image_->document(), stream, request));
}

bool CJXQPDF_ImageLoader::Continue(IJXQ_Pause* pause) {
  return source_ && Proceed(source_->ContinueLoad(pause));
}

// A failure is kept too: a page may show the same broken image thousands of times.
bool CJXQPDF_ImageLoader::Proceed(pdf::LoadProgress progress) {
  if (progress == pdf::LoadProgress::ToBeContinued) return true;
  if (progress == pdf::LoadProgress::Done) {
    const size_t size = source_->pitch() * source_->height();
    // Dropping the cache here does two things: the pixels stay with the decoder instead of a full
    // bitmap, and nothing is stored below.
    if (cache_ && cache_limit_ && !cache_->Admits(image_->GetStream(), size, *cache_limit_)) cache_ = nullptr;
    result_ =
        pdf::TakePixels(std::move(source_), cache_ ? pdf::PixelStorage::Bitmap : pdf::PixelStorage::Decoder);
  }
  // Must be asked before the decoder is freed.
  if (source_ && progress == pdf::LoadProgress::Failed) result_.too_large = source_->is_too_large();
  source_.reset();
  if (cache_) cache_->Store(image_, request_, result_);
  return false;
}
