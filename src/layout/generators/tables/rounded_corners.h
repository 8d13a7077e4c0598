#pragma once

#include "layout/elements/layers/pixel_grid.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// Puts the edges of a frame in the place of its rounded corners, whose boxes would be blots among the
// rulings. The marks of the region count in `picture`.
void MarkPathBoxes(TableRegion& region, const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid,
                   ElementSpan elements);

}  // namespace layout
