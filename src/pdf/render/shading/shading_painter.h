#pragma once

// Paints the seven kinds of shading into a bitmap, pixel by pixel. Clips, backgrounds and the way to the
// device are the page renderer's business.

#include <cstdint>
#include <span>

#include "base/geometry.h"
#include "base/work_limits.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/page/color/fwd.h"

namespace pdf {

// Where a shading goes. Pixels that it does not cover keep their value; the others are replaced. Meshes may
// also paint outside of the parts.
struct ShadingCanvas {
  uint32_t* Row(int y) const { return reinterpret_cast<uint32_t*>(bitmap.RowAt(y)); }
  Argb Pixel(const Rgb& color) const { return WithAlpha(ToRgb8(color).AsRgbWord(), alpha); }

  CJXQ_DIBitmap& bitmap;  // DIB_Argb32
  CJXQ_Matrix matrix;     // from the shading's space to pixels
  uint8_t alpha;
  std::span<const CJXQ_IntRect> parts;  // of the bitmap, that are wanted
  base::WorkBudget& budget;             // about a nanosecond a unit; painting ends when it is spent
};

// The shading must be loaded.
void PaintShading(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading);

}  // namespace pdf
