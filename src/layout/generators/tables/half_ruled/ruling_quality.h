#pragma once

// Tests of how the rulings of a region are drawn, and how complete they are.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether most rulings are drawn as lines, and are not shapes whose edges happen to lie in a row.
// Files them under their lines to find out, and forgets that again.
bool AreRulingsMostlyLinePaths(TableRegion& region);

// Rules the few pixels at which a line breaks off, unless other lines bound the gap: then it is a cell that
// spans two.
void CloseRulingBreaks(TableRegion& region);

// Returns whether three lines in one direction alone make a table, and not a box around the page or around
// two blocks. `solid` is the number of long lines.
bool CheckThreeLineGrid(const TableRegion& region, PerAxis<int> solid);

}  // namespace layout
