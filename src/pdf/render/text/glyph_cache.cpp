/*
 * Makes glyph images and outlines on first request and keeps them with their face. GetSize finds
 * the set for a matrix, style and mode; Load and LoadAveraged serve images from it through Find.
 * All entries add to one byte count, and Trim drops everything once that passes the limit. Trim
 * therefore belongs before GetSize, never between fetching an image and using it.
 */
#include "pdf/render/text/glyph_cache.h"

#include "base/limits.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"
#include "pdf/render/text/glyph_images.h"
#include "pdf/render/text/lcd_text.h"

namespace {

constexpr float kSizeKeyPrecision = 10000;
constexpr size_t kEntryOverhead = 160;  // bytes, roughly

}  // namespace

pdf::GlyphStyle pdf::GlyphStyle::Of(const CJXQ_Font& font) {
  const CJXQ_SubstFont* substitute = font.GetSubstFont();
  if (!substitute) return {};
  return {.weight = substitute->weight,
          .italic_angle = substitute->italic_angle,
          .vertical = font.IsVertical(),
          .japanese = substitute->charset == FontCharset::kShiftJis,
          .widens = substitute->is_generic};
}

CJXQ_FaceCache& GetFaceCache(const CJXQ_Font& font) {
  std::shared_ptr<CJXQ_FaceCache>& cache = font.GetTypeface()->glyph_cache();
  if (!cache) cache = std::make_shared<CJXQ_FaceCache>();
  return *cache;
}

CJXQ_FaceCache::Size& CJXQ_FaceCache::GetSize(const CJXQ_Font& font, const CJXQ_Matrix& matrix,
                                              pdf::GlyphMode mode) {
  // Terms are compared in steps of 1/10000, so 35 becomes 350000, and matrices that differ by less
  // can share their images. Clamping keeps huge terms within an int.
  const auto whole = [](float term) { return base::ToIntClamped(term * kSizeKeyPrecision); };
  const SizeKey key{
      {whole(matrix.a), whole(matrix.b), whole(matrix.c), whole(matrix.d)}, pdf::GlyphStyle::Of(font), mode};
  const auto [entry, is_new] = sizes_.try_emplace(key);
  Size& size = entry->second;
  if (is_new) {
    size.cache_ = this;
    size.matrix_ = matrix;
    size.mode_ = mode;
    bytes_ += kEntryOverhead;
  }
  // Set on every call, not only for a new entry: fonts of equal style share the entry, and Find
  // renders with the font of the current caller.
  size.font_ = &font;
  return size;
}

CJXQ_FaceCache::Size::Images& CJXQ_FaceCache::Size::Find(int glyph, int width) {
  // Width in the upper half, glyph in the lower. The cast to 32 bits keeps the sign of a negative
  // glyph from spilling into the width.
  const uint64_t key = uint64_t{static_cast<uint32_t>(width)} << 32 | static_cast<uint32_t>(glyph);
  const auto [entry, is_new] = images_.try_emplace(key);
  if (is_new) {
    // A null result is stored as well, so a glyph without ink is not rendered again.
    entry->second.plain = pdf::RenderGlyph(*font_, glyph, width, matrix_, mode_);
    cache_->Count(entry->second.plain.get());
  }
  return entry->second;
}

const CJXQ_GlyphBitmap* CJXQ_FaceCache::Size::Load(int glyph, int width) {
  return Find(glyph, width).plain.get();
}

const CJXQ_GlyphBitmap* CJXQ_FaceCache::Size::LoadAveraged(int glyph, int width, int phase) {
  Images& images = Find(glyph, width);
  // `phase` must be 0, 1 or 2. Each phase is averaged when first needed, from the one striped
  // image.
  std::unique_ptr<CJXQ_GlyphBitmap>& averaged = images.averaged[phase];
  if (!averaged && images.plain) {
    averaged = pdf::AverageStripes(*images.plain, phase);
    cache_->Count(averaged.get());
  }
  return averaged.get();
}

std::shared_ptr<const CJXQ_PathData> CJXQ_FaceCache::GetGlyphPath(const CJXQ_Font& font, int glyph,
                                                                  int width) {
  const auto [entry, is_new] = paths_.try_emplace({glyph, width, pdf::GlyphStyle::Of(font)});
  if (is_new) {
    entry->second = font.LoadGlyphPath(glyph, width);
    // A missing outline is also kept, and counted with the overhead alone.
    bytes_ += kEntryOverhead + (entry->second ? entry->second->points().size_bytes() : 0);
  }
  return entry->second;
}

void CJXQ_FaceCache::Count(const CJXQ_GlyphBitmap* image) {
  bytes_ += kEntryOverhead + (image ? image->bitmap.GetBuffer().size() : 0);
}

void CJXQ_FaceCache::Trim() {
  if (bytes_ <= base::limits::kMaxGlyphCacheBytes) return;
  // Every Size reference and image pointer dies here; outlines live on with those who still share
  // them.
  sizes_.clear();
  paths_.clear();
  bytes_ = 0;
}
