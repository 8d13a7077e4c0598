#pragma once

// Makes, cuts and paints the bitmaps behind key-colour pictures. New ones are blank, and null where they
// would be empty or absurdly large.

#include <memory>
#include <optional>

#include "graphics/bitmap/bitmap.h"
#include "layout/elements/layers/key_bitmap.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

using LayerBitmap = std::unique_ptr<CJXQ_DIBitmap>;

// A picture without its blank margins.
struct TrimmedBitmap {
  explicit operator bool() const { return bitmap != nullptr; }

  LayerBitmap bitmap;
  PixelPoint offset;  // of its corner in the grid
};

// The pixels of a grid; nothing for one that gets no bitmap.
std::optional<PixelRect> PixelsOfGrid(const CJXQDFLR_PixelGrid& grid);

LayerBitmap CreateLayerBitmap(int width, int height);
LayerBitmap CreateLayerBitmap(const CJXQDFLR_PixelGrid& grid);
inline LayerBitmap CreateBitmapLike(const KeyBitmap& model) {
  return CreateLayerBitmap(model.width(), model.height());
}

// Returns null when the box sticks out. To look at a part, KeyBitmap::Part needs no copy.
LayerBitmap CropBitmap(const KeyBitmap& source, const PixelRect& box);

// Returns what trimming leaves of `whole` when `painted` is the box around the paint: of a blank picture, the
// last pixel.
PixelRect TrimmedBox(const PixelRect& whole, const PixelRect& painted);
// Adds what it cuts off at the left and at the top to `offset`. A failure changes nothing.
bool TrimBitmapMargins(LayerBitmap& bitmap, PixelPoint& offset);

// Lightens the box by an opaque colour, as with the blend mode "Screen".
void FillPixelRect(const KeyBitmap& bitmap, Argb color, const PixelRect& box);

inline int BitmapRedAt(const KeyBitmap& bitmap, int x, int y) { return bitmap.At(x, y) >> 16 & 0xFF; }

// ---- A picture before it has pixels: the boxes to be filled, in the pixels of a grid

struct KeyStroke {
  PixelRect box;
  Argb color = kKeyBlank;
};

PixelRect BoxAround(std::span<const KeyStroke> strokes);
// `offset` is the place of the picture in the grid.
void PaintStrokes(const KeyBitmap& bitmap, PixelPoint offset, std::span<const KeyStroke> strokes);
// A new picture of that box of the grid.
LayerBitmap PaintStrokes(const PixelRect& box, std::span<const KeyStroke> strokes);

}  // namespace layout
