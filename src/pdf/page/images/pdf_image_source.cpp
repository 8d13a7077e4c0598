/*
 * Loads an image stream and hands out its rows as a bitmap. StartLoad reads the dictionary, has
 * CreateDecoder set up the data and FinishLoad build the converter, and then loads a mask in the
 * same way; ContinueLoad finishes JBIG2 work. From then on GetScanline takes a packed row from the
 * decoder or from memory and passes it through converter_. An empty converter_ marks an image that
 * cannot be shown. TakePixels splits off the mask and keeps each of the two as a source or as a
 * copy.
 */
#include "pdf/page/images/pdf_image_source.h"

#include "base/limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/images/decoding_work.h"

namespace {

using pdf::LoadProgress;

// Multiplies in 64 bits: 99999 by 99999 is 9,999,800,001, which does not fit an int.
bool IsTooLarge(int width, int height) {
  return std::max(width, height) > base::limits::kMaxImageSide ||
         int64_t{width} * height > base::limits::kMaxImagePixels;
}

int ReadBitsPerComponent(const CJXQPDF_Dictionary& image) {
  const int bits = image.GetIntegerFor("BitsPerComponent");
  return bits == 1 || bits == 2 || bits == 4 || bits == 16 ? bits : 8;
}

pdf::ColorSpacePtr LoadImageSpace(CJXQPDF_Document& document, const CJXQPDF_Object& entry,
                                  const CJXQPDF_Dictionary* form_resources,
                                  const CJXQPDF_Dictionary* page_resources) {
  pdf::ColorSpacePtr space = form_resources ? document.LoadColorSpace(&entry, form_resources) : nullptr;
  if (!space) space = document.LoadColorSpace(&entry, page_resources);
  if (!space || space->family() == ColorSpaceFamily::Pattern) return nullptr;

  // The samples fit the device space that the image names, whatever default stands in for it.
  pdf::ColorSpacePtr named = ColorSpaceFromName(entry.GetConstString());
  // A wrong component count would give rows of another length and shift every pixel after the
  // first.
  return named && named->component_count() != space->component_count() ? named : space;
}

std::shared_ptr<const CJXQ_DIBSource> Keep(std::unique_ptr<CJXQPDF_DIBSource> source,
                                           pdf::PixelStorage storage) {
  const bool is_huge = source && source->pitch() * source->height() >= base::limits::kMaxKeptImageBytes;
  if (!source || is_huge || storage == pdf::PixelStorage::Decoder) return source;
  return source->Clone();
}

}  // namespace

CJXQPDF_DIBSource::CJXQPDF_DIBSource() = default;

CJXQPDF_DIBSource::~CJXQPDF_DIBSource() = default;

bool CJXQPDF_DIBSource::Load(CJXQPDF_Document& document, const CJXQPDF_Stream* stream,
                             const pdf::ImageRequest& request) {
  LoadProgress progress = StartLoad(document, stream, request);
  while (progress == LoadProgress::ToBeContinued) progress = ContinueLoad(nullptr);
  return progress == LoadProgress::Done;
}

LoadProgress CJXQPDF_DIBSource::StartLoad(CJXQPDF_Document& document, const CJXQPDF_Stream* stream,
                                          const pdf::ImageRequest& request) {
  if (!stream) return LoadProgress::Failed;
  dictionary_ = stream->GetDict();
  width_ = dictionary_->GetIntegerFor("Width");
  height_ = dictionary_->GetIntegerFor("Height");
  wants_ink_amounts_ = request.WantsInkAmounts();
  // Only a stream without an object number, as an inline image is, has its names looked up in the
  // form first.
  const CJXQPDF_Dictionary* form_resources = stream->GetObjNum() == 0 ? request.form_resources : nullptr;
  if (width_ < 1 || height_ < 1) return LoadProgress::Failed;
  is_too_large_ = IsTooLarge(width_, height_);
  if (is_too_large_ || !LoadColorInfo(document, form_resources, request.page_resources))
    return LoadProgress::Failed;

  reader_.LoadAllData(stream, {.image_only = true});
  // CreateDecoder may change the size and the sample format, so FinishLoad has to come after it.
  if (reader_.GetSize() == 0 || !CreateDecoder(request) || !FinishLoad()) return LoadProgress::Failed;
  if (request.with_mask) StartLoadMask(document, request);
  return jbig2_ || (mask_ && mask_->jbig2_) ? LoadProgress::ToBeContinued : LoadProgress::Done;
}

LoadProgress CJXQPDF_DIBSource::ContinueLoad(IJXQ_Pause* pause) {
  if (jbig2_) {
    const pdf::DecodingWork work;
    const host::Jbig2Status status = jbig2_->Continue(pause);
    if (status == host::Jbig2Status::Paused) return LoadProgress::ToBeContinued;
    // Dropped once it has finished or failed, so that a later call goes straight on to the mask.
    jbig2_.reset();
    if (status == host::Jbig2Status::Failed) converter_.reset();
  }
  if (!converter_) return LoadProgress::Failed;

  const LoadProgress of_mask = mask_ ? mask_->ContinueLoad(pause) : LoadProgress::Done;
  // A mask still at work is reported as such; one that fails is dropped, and the image counts as
  // done without it.
  if (of_mask != LoadProgress::Failed) return of_mask;
  mask_.reset();
  return LoadProgress::Done;
}

bool CJXQPDF_DIBSource::LoadColorInfo(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form_resources,
                                      const CJXQPDF_Dictionary* page_resources) {
  const bool is_stencil = dictionary_->GetIntegerFor("ImageMask") != 0;
  lacks_color_space_ = !is_stencil && !dictionary_->KeyExist("ColorSpace");
  if (is_stencil || lacks_color_space_) {
    // Without a declared space this is provisional: AdoptSampleShape replaces it once the data has
    // told its shape.
    samples_ = pdf::SampleFormat::Read(*dictionary_, nullptr, 1);
    return true;
  }
  const CJXQPDF_Object* entry = dictionary_->GetDirectObjectFor("ColorSpace");
  pdf::ColorSpacePtr space =
      entry ? LoadImageSpace(document, *entry, form_resources, page_resources) : nullptr;
  if (!space) return false;
  samples_ = pdf::SampleFormat::Read(*dictionary_, std::move(space), ReadBitsPerComponent(*dictionary_));
  return true;
}

// Checks the size once more, as the data's own header may have replaced the one from the
// dictionary. LoadJpxAlpha and SetDecodeSize rely on it too.
bool CJXQPDF_DIBSource::FinishLoad() {
  if (width_ < 1 || height_ < 1) return false;
  is_too_large_ = IsTooLarge(width_, height_);
  if (is_too_large_) return false;
  const size_t row_size = PackedPitch(samples_.bits, samples_.component_count(), width_);
  if (row_size * height_ > UINT32_MAX || (decoder_ && decoder_->Layout().RowSize() < row_size)) return false;

  converter_.emplace(samples_, width_,
                     wants_ink_amounts_ ? pdf::LinePurpose::LuminosityMask : pdf::LinePurpose::Display);
  SetLayout(width_, height_, converter_->format());
  palette_.assign(converter_->palette().begin(), converter_->palette().end());
  return true;
}

// The matte is written in the components of this image, even where the dictionary is that of its
// mask, so this image's space converts it.
std::optional<pdf::Rgb8> CJXQPDF_DIBSource::ReadMatte(const CJXQPDF_Dictionary& dictionary) const {
  const CJXQPDF_Array* matte = dictionary.GetArrayFor("Matte");
  if (!matte || samples_.is_stencil()) return std::nullopt;
  ComponentScratch components(samples_.component_count());
  for (size_t i = 0; i < components.size(); ++i) components[i] = matte->GetNumberAt(i);
  return pdf::ToRgb8(samples_.space->ComponentsToRGB(components).value_or(pdf::Rgb{}));
}

void CJXQPDF_DIBSource::StartLoadMask(CJXQPDF_Document& document, const pdf::ImageRequest& request) {
  const CJXQPDF_Stream* stream = dictionary_->GetStreamFor("SMask");
  if (stream) matte_ = ReadMatte(*stream->GetDict());
  if (!stream) stream = dictionary_->GetStreamFor("Mask");
  if (!stream) return;

  // A mask loads no mask of its own, which also ends the chain if one refers to itself.
  const pdf::ImageRequest for_mask{
      .target_width = request.target_width, .target_height = request.target_height, .with_mask = false};
  mask_ = std::make_unique<CJXQPDF_DIBSource>();
  if (mask_->StartLoad(document, stream, for_mask) == LoadProgress::Failed) mask_.reset();
}

base::ByteSpan CJXQPDF_DIBSource::GetPackedRow(int row) const {
  if (decoder_) return decoder_->GetScanline(row);
  const size_t start = row * converter_->packed_size();
  return start < packed_.size() ? packed_.subspan(start) : base::ByteSpan();
}

base::ByteSpan CJXQPDF_DIBSource::GetScanline(int row) const {
  if (!converter_ || row < 0 || row >= height_) return {};
  const base::ByteSpan packed = GetPackedRow(row);
  // A row that is cut short counts as lacking: five bytes for two RGB pixels give a blank row, not
  // one pixel and a gap.
  return packed.size() < converter_->packed_size() ? converter_->BlankRow() : converter_->Convert(packed);
}

double CJXQPDF_DIBSource::MeasureDataShare() const {
  if (!converter_) return 0;
  // With 4 rows of 10 bytes each and 25 bytes of data, the share is 25 / 10 / 4 = 0.625. Surplus
  // bytes do not raise it above 1.
  if (!decoder_) return std::min(1.0, double{1} * packed_.size() / converter_->packed_size() / height_);
  // Asking for the last row takes the decoder through all the rows before it, so that the count is
  // complete.
  decoder_->GetScanline(decoder_->GetHeight() - 1);
  return double{1} * decoder_->CountRowsInData() / decoder_->GetHeight();
}

bool CJXQPDF_DIBSource::SkipToScanline(int row, IJXQ_Pause* pause) const {
  return decoder_ && decoder_->SkipToScanline(row, pause);
}

void CJXQPDF_DIBSource::SetDecodeSize(int width, int height) {
  if (!decoder_ || !converter_) return;
  const int old_width = width_;
  ReduceDecoder(width, height);
  // Converter, layout and palette were made for the old width. If they cannot be made anew,
  // GetScanline returns empty spans from then on.
  if (width_ != old_width && !FinishLoad()) converter_.reset();
}

pdf::DecodedImage pdf::TakePixels(std::unique_ptr<CJXQPDF_DIBSource> source, PixelStorage storage) {
  std::unique_ptr<CJXQPDF_DIBSource> mask = source->DetachMask();
  DecodedImage image;
  image.matte = source->matte();
  // Has to be read before Keep takes the sources away.
  image.reduced = source->is_reduced() || (mask && mask->is_reduced());
  image.bitmap = Keep(std::move(source), storage);
  image.mask = Keep(std::move(mask), storage);
  return image;
}
