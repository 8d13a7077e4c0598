#pragma once

// Gets pictures ready for a model. All results are opaque DIB_Argb32.

#include <optional>

#include "graphics/bitmap/bitmap.h"

namespace layout {

// The source in the middle of a white sheet; an odd pixel goes to its right, and above it. Nothing when it
// does not fit.
std::optional<CJXQ_DIBitmap> PadSourceToBitmap(const CJXQ_DIBSource& source, int width, int height);
// The source on white.
inline std::optional<CJXQ_DIBitmap> ConvertSourceToBitmap(const CJXQ_DIBSource& source) {
  return PadSourceToBitmap(source, source.width(), source.height());
}

// Spreads each channel of a pale picture over its whole range. False, and unchanged, if it is not pale.
// `count_white` lets the paper count when that is judged.
bool StretchLightBitmapContrast(CJXQ_DIBitmap& bitmap, bool count_white);

// Returns whether much black lies within two pixels of one edge.
bool GlyphBitmapTouchesBorder(const CJXQ_DIBitmap& bitmap);

}  // namespace layout
