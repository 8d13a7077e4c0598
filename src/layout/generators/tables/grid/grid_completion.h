#pragma once

#include "layout/generators/tables/grid/line_repair.h"

namespace layout {

// Completes the rulings in the region's picture: broken and open lines, corners, edges of the frame. What is
// no ruling yet may become one; lines are added to the grid or taken from it only where they are found anew.
void CompleteGrid(TableRegion& region, Rulings rulings);

}  // namespace layout
