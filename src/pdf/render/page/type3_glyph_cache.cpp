/*
 * Turns a glyph whose form is nothing but one image mask into an 8-bit mask at device scale, and
 * keeps the result for the next use. TakeSingleImage has to succeed first, since RenderGlyph reads
 * the bitmap and image matrix that it stores in the glyph. GetGlyphBitmap then looks up the scale,
 * then the glyph, and calls RenderGlyph only on a miss. The edges recorded with each scale make a
 * result depend on the glyphs rendered before it.
 */
#include "pdf/render/page/type3_glyph_cache.h"

#include <algorithm>
#include <cmath>

#include "base/limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/form.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"

namespace {

constexpr float kSizeKeyPrecision = 10000;
constexpr size_t kEntryOverhead = 256;  // bytes, roughly

// With 12 recorded, 12.7 gives 12, though it would round to 13; 12.9 is too far away and records
// 13. Once the list is full, new edges are still rounded but no longer remembered.
int SnapToRecordedEdge(float position, std::vector<int>& edges) {
  constexpr float kSnapDistance = 0.8f;
  constexpr size_t kMaxEdges = 16;

  const auto distance = [position](int edge) { return std::abs(position - edge); };
  const auto nearest = std::ranges::min_element(edges, {}, distance);
  if (nearest != edges.end() && distance(*nearest) < kSnapDistance) return *nearest;
  const int edge = base::RoundToInt(position);
  if (edges.size() < kMaxEdges) edges.push_back(edge);
  return edge;
}

bool RowHasInk(const CJXQ_DIBitmap& mask, int y) {
  constexpr int kFaintest = 64;
  const uint8_t* row = mask.RowAt(y);
  for (int x = 0; x < mask.width(); ++x) {
    if (mask.bits_per_pixel() == 1 ? pdf::BitAt(row, x) : row[x] > kFaintest) return true;
  }
  return false;
}

// Whether the image's first and last rows are the glyph's edges, and stay level on the device.
bool CanSnap(const CJXQ_DIBitmap& mask, const CJXQ_Matrix& m) {
  constexpr float kLevel = 100;
  // With a = 20, a slant b of 0.1 passes (20 > 10) and 0.3 does not (20 < 30).
  return std::abs(m.a) > kLevel * std::abs(m.b) && std::abs(m.d) > kLevel * std::abs(m.c) &&
         RowHasInk(mask, 0) && RowHasInk(mask, mask.height() - 1);
}

}  // namespace

// True without a form too, and then there is no bitmap, so callers must check `form` first. The
// document's lock is held to the end, so that two threads don't fill the same glyph.
bool CJXQPDF_Type3Glyph::TakeSingleImage(CJXQPDF_Document* document) {
  std::unique_lock<std::recursive_mutex> lock;
  if (document) lock = std::unique_lock(document->GetMutex());
  if (bitmap || !form) return true;
  const CJXQPDF_ImageObject* object =
      form->CountObjects() == 1 ? form->GetObjectAtIndex(0)->AsImage() : nullptr;
  // A stamp has a single colour, so a glyph with colours of its own has to be drawn as content.
  if (is_colored || !object || !object->image || !object->image->is_mask()) return false;

  const pdf::DecodedImage decoded = object->image->LoadDIBSource();
  if (!decoded.bitmap || !decoded.bitmap->IsMask()) return false;
  bitmap = decoded.bitmap->Clone();
  image_matrix = object->matrix;
  return bitmap != nullptr;
}

std::shared_ptr<const CJXQ_GlyphBitmap> CJXQPDF_Type3GlyphCache::GetGlyphBitmap(
    const CJXQPDF_Type3Glyph& glyph, const CJXQ_Matrix& matrix) {
  const std::scoped_lock lock(mutex_);
  // This must precede the lookup, as it would leave `size` dangling. Bitmaps already handed out
  // live on through their shared pointers.
  if (bytes_ > base::limits::kMaxGlyphCacheBytes) {
    sizes_.clear();
    bytes_ = 0;
  }
  const auto whole = [](float term) { return base::RoundToInt(term * kSizeKeyPrecision); };
  Size& size = sizes_[{whole(matrix.a), whole(matrix.b), whole(matrix.c), whole(matrix.d)}];
  // A failed rendering stays as a null entry, so it isn't tried again until the cache is emptied.
  const auto [entry, is_new] = size.glyphs.try_emplace(&glyph);
  if (is_new) {
    entry->second = RenderGlyph(size, glyph, matrix);
    bytes_ += kEntryOverhead + (entry->second ? entry->second->bitmap.GetBuffer().size() : 0);
  }
  return entry->second;
}

std::shared_ptr<const CJXQ_GlyphBitmap> CJXQPDF_Type3GlyphCache::RenderGlyph(Size& size,
                                                                             const CJXQPDF_Type3Glyph& glyph,
                                                                             const CJXQ_Matrix& matrix) {
  const CJXQ_DIBitmap& source = *glyph.bitmap;
  // Without the shift of `matrix`, m.e and m.f are the image's offset from the glyph's origin.
  const CJXQ_Matrix m = glyph.image_matrix * CJXQ_Matrix{matrix.a, matrix.b, matrix.c, matrix.d};
  pdf::PlacedBitmap placed;
  if (CanSnap(source, m)) {
    placed.top = SnapToRecordedEdge(std::min(m.f, m.f + m.d), size.top_edges);
    placed.left = base::RoundToInt(std::min(m.e, m.e + m.a));
    const int height = SnapToRecordedEdge(std::max(m.f, m.f + m.d), size.bottom_edges) - placed.top;
    // A flat glyph may have both edges on one row, which leaves no height; TransformTo below then
    // takes over. With m.d > 0 the image's first row lies lowest on the device, hence the negative
    // height.
    if (height > 0) placed.bitmap = source.StretchTo(base::RoundToInt(m.a), m.d > 0 ? -height : height);
  }
  if (!placed.bitmap) placed = source.TransformTo(m);
  if (!placed.bitmap || !placed.bitmap->ChangeFormat(DIB_Mask8)) return nullptr;
  // The glyph's top counts upwards from the origin: a placed top of -8 is stored as 8, which
  // StampBatch::Add subtracts again.
  return std::make_shared<CJXQ_GlyphBitmap>(placed.left, -placed.top, std::move(*placed.bitmap));
}
