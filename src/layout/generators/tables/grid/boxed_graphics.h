#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Framed pictures and boxes in the cells of a grid whose lines run from side to side. Empty when a line cuts
// one of them, or they overlap.
ElementList CollectGridFramedBoxes(const TableRegion& region);

// Finds the lines of the grid anew without those boxes. False, and all stays as it was, when what is left
// makes no frame.
bool RederiveGridWithoutBoxes(TableRegion& region, ElementSpan boxes);

}  // namespace layout
