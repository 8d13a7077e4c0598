#pragma once

#include "graphics/bitmap/bitmap.h"

// Converts a rectangle, which must lie within both, from the source's format to the target's. Alpha goes
// along if both have it. A target of DIB_Pal8 receives grey; one of 1 bit receives what is nearly
// white, judged by luminance or else by every channel. False for CMYK targets, or if a row is missing.
bool ConvertRows(CJXQ_DIBitmap& target, const pdf::Transfer& area, const CJXQ_DIBSource& source,
                 const pdf::ColorTransform* transform, bool by_luminance = false);
