#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Makes a frame with its content of a region that is a single box. False when that is no frame, but a filled
// area. Rulings that stand apart from the frame become content, unless `keep_stray_rulings` is set.
bool BuildSingleCellTable(TableRegion& region, bool keep_stray_rulings = false);

}  // namespace layout
