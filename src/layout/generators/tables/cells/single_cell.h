#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether the grid is a single box, or boxes below each other. A table with one column has at least
// three rows, and no running text in them.
bool HasSingleCell(const TableRegion& region);

// Makes a frame with its content of a region that is a single box. False when that is no frame, but a filled
// area. Rulings that stand apart from the frame become content, unless `keep_stray_rulings` is set.
bool BuildSingleCellTable(TableRegion& region, bool keep_stray_rulings = false);

}  // namespace layout
