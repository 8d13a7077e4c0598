#pragma once

#include <vector>

#include "base/geometry.h"
#include "graphics/bitmap/fwd.h"
#include "graphics/device/fwd.h"

namespace pdf {

// A slanted strip covers little of its box. These cut a box into bands and keep of each what lies between its
// first and its last pixel that matters, so that work grows with what shows.

// All of `area` that the device's clip lets show.
std::vector<CJXQ_IntRect> VisibleParts(const CJXQ_RenderDevice& device, const CJXQ_IntRect& area);
// All pixels of the bitmap that are not zero.
std::vector<CJXQ_IntRect> OccupiedParts(const CJXQ_DIBitmap& bitmap);

int64_t PixelsIn(const std::vector<CJXQ_IntRect>& parts);

}  // namespace pdf
