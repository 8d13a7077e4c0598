/*
 * Creates, crops, trims and paints the bitmaps behind key-colour pictures. Allocation goes through
 * one place that refuses empty and oversized boxes, so callers get null and must test for it. All
 * painting goes through one blend that can only raise a channel, which is what lets strokes be
 * skipped once they have no more effect. Strokes and offsets are in pixels of the grid and are
 * moved to the bitmap's own corner just before painting.
 */
#include "layout/elements/layers/layer_bitmap.h"

#include "base/limits.h"

namespace layout {
namespace {

// Its pixels are yet to be set.
LayerBitmap Allocate(const PixelRect& box) {
  if (box.IsEmpty() || box.Area() > base::limits::kMaxKeyBitmapPixels) return nullptr;
  return CJXQ_DIBitmap::Make(box.width, box.height, DIB_Argb32);
}

// Blends each channel on its own and leaves alpha full. The result is at least as bright as either
// input and at most 255, so it can't spill into the next channel: 127 on 127 gives 191, 255 on
// anything stays 255.
Argb Screen(Argb backdrop, Argb source) {
  Argb blended = kKeyBlank;
  for (const int shift : {0, 8, 16}) {
    const Argb a = backdrop >> shift & 0xFF, b = source >> shift & 0xFF;
    blended |= (a + b - a * b / 255) << shift;
  }
  return blended;
}

// Returns whether that changed a pixel.
bool Lighten(const KeyBitmap& bitmap, Argb color, const PixelRect& box) {
  // Neighbours are mostly alike, so the last blend is kept.
  Argb before = kKeyBlank, after = color;
  bool has_changed = false;
  // The kept pair is right from the start, since a blank pixel lightened by an opaque colour
  // becomes that colour.
  bitmap.ForEach(box, [&](Argb& pixel) {
    if (pixel != before) {
      before = pixel;
      after = Screen(pixel, color);
    }
    has_changed |= pixel != after;
    pixel = after;
  });
  return has_changed;
}

}  // namespace

std::optional<PixelRect> PixelsOfGrid(const CJXQDFLR_PixelGrid& grid) {
  // Clipping the grid's box to the grid itself yields all its cells, a partial last column or row
  // included.
  const std::optional<PixelRect> pixels = ClipRectToGrid(grid, grid.rect);
  return pixels && pixels->Area() <= base::limits::kMaxKeyBitmapPixels ? pixels : std::nullopt;
}

LayerBitmap CreateLayerBitmap(int width, int height) {
  LayerBitmap bitmap = Allocate({0, 0, width, height});
  if (bitmap) bitmap->Clear(kKeyBlank);
  return bitmap;
}

LayerBitmap CreateLayerBitmap(const CJXQDFLR_PixelGrid& grid) {
  const std::optional<PixelRect> pixels = PixelsOfGrid(grid);
  return pixels ? CreateLayerBitmap(pixels->width, pixels->height) : nullptr;
}

LayerBitmap CropBitmap(const KeyBitmap& source, const PixelRect& box) {
  // As the box lies wholly inside the source, the paste sets every pixel and the new bitmap needs
  // no clearing.
  LayerBitmap cropped = source.Bounds().Contains(box) ? Allocate(box) : nullptr;
  if (cropped) KeyBitmap(*cropped).Paste(source.Part(box), {});
  return cropped;
}

PixelRect TrimmedBox(const PixelRect& whole, const PixelRect& painted) {
  // One pixel is kept because an empty box would get no bitmap.
  return painted.IsEmpty() ? PixelRect{whole.Columns().end - 1, whole.Rows().end - 1, 1, 1} : painted;
}

bool TrimBitmapMargins(LayerBitmap& bitmap, PixelPoint& offset) {
  if (!bitmap) return false;
  // Only a view: it looks into the pixels of `bitmap` and must not be used once that is replaced
  // below.
  const KeyBitmap picture = *bitmap;
  const PixelRect kept = TrimmedBox(picture.Bounds(), picture.BoxAround<IsPaintedPixel>(picture.Bounds()));
  if (kept == picture.Bounds()) return true;

  LayerBitmap trimmed = CropBitmap(picture, kept);
  if (!trimmed) return false;
  bitmap = std::move(trimmed);
  // Moves only after the crop has succeeded, so bitmap and offset always belong together.
  offset = offset + PixelPoint{kept.x, kept.y};
  return true;
}

void FillPixelRect(const KeyBitmap& bitmap, Argb color, const PixelRect& box) { Lighten(bitmap, color, box); }

PixelRect BoxAround(std::span<const KeyStroke> strokes) {
  PixelRect around;
  for (const KeyStroke& stroke : strokes) around.Union(stroke.box);
  return around;
}

void PaintStrokes(const KeyBitmap& bitmap, PixelPoint offset, std::span<const KeyStroke> strokes) {
  const PixelPoint to_bitmap = PixelPoint{} - offset;
  // Thousands of fills on each other soon leave nothing to lighten there, and nothing darkens again.
  const KeyStroke* useless = nullptr;
  for (const KeyStroke& stroke : strokes) {
    // A fill without effect means that the channels of its colour are at 255 throughout its box,
    // or that the box misses the bitmap. Strokes of other colours in between can't undo that, so
    // it stays valid for the rest of the list.
    if (useless && stroke.color == useless->color && useless->box.Contains(stroke.box)) continue;
    if (!Lighten(bitmap, stroke.color, stroke.box.Moved(to_bitmap))) useless = &stroke;
  }
}

LayerBitmap PaintStrokes(const PixelRect& box, std::span<const KeyStroke> strokes) {
  LayerBitmap bitmap = CreateLayerBitmap(box.width, box.height);
  if (bitmap) PaintStrokes(*bitmap, {box.x, box.y}, strokes);
  return bitmap;
}

}  // namespace layout
