#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Makes the grid of a ruled table from the rulings in the region's picture: its lines and the segments that
// are drawn of them. False when the section is no ruled table, whatever has been done to the region by then.
// When the section is several tables, `region.gap_split_pending` says so, and the grid is not complete.
bool BuildRuledGrid(TableRegion& region);

}  // namespace layout
