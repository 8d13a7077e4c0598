/*
 * Keeps decoded pixels by stream, with a running total of bytes that must change together with the
 * entries. Each method locks by itself, so an answer from IsUsable or Admits may be out of date
 * when Store follows.
 */
#include "pdf/page/cache/page_image_cache.h"

#include <cstdlib>

#include "base/limits.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/page/images/image_resource.h"
#include "services/engine_context.h"

namespace {

size_t SizeOf(const CJXQ_DIBSource* bitmap) {
  return bitmap ? bitmap->GetBuffer().size() + bitmap->palette().size_bytes() : 0;
}

// Compares sizes without their signs: kept 200 serves -150 but not 300. A wanted 0 is never
// served. 64 bits are needed because the lowest int has no positive counterpart.
bool IsFineEnough(int kept_target, int wanted_target) {
  return wanted_target != 0 && std::abs(int64_t{wanted_target}) <= std::abs(int64_t{kept_target});
}

}  // namespace

bool CJXQPDF_PageImageCache::IsUsable(const CJXQPDF_Stream* stream) const {
  const CJXQ_EngineContext& context = host::Context();
  const std::scoped_lock lock(mutex_);
  return !context.HasCacheLimit() || entries_.contains(stream) ||
         std::cmp_less(total_size_, context.GetCacheLimit());
}

bool CJXQPDF_PageImageCache::Admits(const CJXQPDF_Stream* stream, size_t size, size_t limit) {
  const std::scoped_lock lock(mutex_);
  // With limit 100, total 80 and size 30, the first call notes the stream and refuses; the second
  // finds it noted and admits it.
  return total_size_ + size <= limit || !refused_.insert(stream).second;
}

std::optional<pdf::DecodedImage> CJXQPDF_PageImageCache::Find(const CJXQPDF_Stream* stream,
                                                              const pdf::ImageRequest& request) const {
  const std::scoped_lock lock(mutex_);
  const auto found = entries_.find(stream);
  if (found == entries_.end()) return std::nullopt;
  const pdf::ImageRequest& kept = found->second.request;
  if (kept.WantsInkAmounts() != request.WantsInkAmounts() || kept.with_mask != request.with_mask) {
    return std::nullopt;
  }
  const bool is_fine_enough = IsFineEnough(kept.target_width, request.target_width) &&
                              IsFineEnough(kept.target_height, request.target_height);
  // Pixels that were not reduced serve any size.
  if (found->second.pixels.reduced && !is_fine_enough) return std::nullopt;
  return found->second.pixels;
}

void CJXQPDF_PageImageCache::Store(std::shared_ptr<CJXQPDF_Image> image, const pdf::ImageRequest& request,
                                   pdf::DecodedImage pixels) {
  const CJXQPDF_Stream* stream = image->GetStream();
  const size_t size = SizeOf(pixels.bitmap.get()) + SizeOf(pixels.mask.get());
  const std::scoped_lock lock(mutex_);
  // The total still includes an older entry of this stream, so replacing one can also empty the
  // cache.
  if (total_size_ + size > base::limits::kMaxPageImageCacheBytes) {
    entries_.clear();
    total_size_ = 0;
  }
  Entry& entry = entries_[stream];
  // Must precede the assignment, which overwrites the old size. Going from 50 to 30 bytes wraps
  // around in the subtraction and back in the addition, so the total falls by 20.
  total_size_ += size - entry.size;
  entry = {std::move(image), request, std::move(pixels), size};
}

void CJXQPDF_PageImageCache::RemoveImage(const CJXQPDF_Stream* stream) {
  const std::scoped_lock lock(mutex_);
  if (const auto removed = entries_.extract(stream)) total_size_ -= removed.mapped().size;
}

void CJXQPDF_PageImageCache::Clear() {
  const std::scoped_lock lock(mutex_);
  entries_.clear();
  refused_.clear();
  total_size_ = 0;
}

size_t CJXQPDF_PageImageCache::total_size() const {
  const std::scoped_lock lock(mutex_);
  return total_size_;
}
