#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Each cell has its own frame, with narrow gutters of one width between them: one line in each gutter makes
// the grid. Returns whether it did; if not, the lines stay as they were.
bool TryGutterGrid(TableRegion& region);
// The same for a table that ends with the page, in the middle of a row: its sides reach the picture's edge.
bool TryOpenGutterGrid(TableRegion& region);

}  // namespace layout
