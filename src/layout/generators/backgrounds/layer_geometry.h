#pragma once

#include "layout/elements/layers/pixel_grid.h"

namespace layout {

// A grid of some hundred cells over the box, of `cell` if that comes to as many. Nothing for a box without
// area.
std::optional<CJXQDFLR_PixelGrid> MakeThumbnailGrid(const CJXQDFLR_Rect& box, float cell);

}  // namespace layout
