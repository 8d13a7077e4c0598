#pragma once

#include <span>

#include "layout/elements/layers/pixel_grid.h"

namespace layout {

// Returns whether the cells of a table and the pieces of a panel cover about the same pixels of the grid.
bool RasterCoverageAgrees(std::span<const CJXQDFLR_Rect> cells, std::span<const CJXQDFLR_Rect> pieces,
                          const CJXQDFLR_PixelGrid& grid);

}  // namespace layout
