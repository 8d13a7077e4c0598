#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether there are two to four lines each way, from edge to edge and evenly spaced. Such a grid
// lacks nothing.
bool IsRegularLattice(const TableRegion& region);

// The rows of a staff: evenly spaced inside a frame, and all ending just before it. Nothing unless the region
// is taken for a ruled table.
std::optional<std::vector<int>> FindStaffRows(const TableRegion& region);

}  // namespace layout
