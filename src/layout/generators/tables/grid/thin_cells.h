#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// A rule two pixels thick makes two lines, and between them cells without extent. If such pairs are rare, one
// line of each leaves the grid, unless both are lines of their own. False when there are too many.
bool MergeAdjacentSeparators(TableRegion& region);
// A thick frame has two edges, between which nothing stands. They would make a row, or a column, of their
// own: only the outer one stays.
void DropInnerEdgesOfFrame(TableRegion& region);

}  // namespace layout
