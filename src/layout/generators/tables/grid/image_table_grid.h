#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// A table whose rulings stand free inside the region's edges: finds the few long rules that make an even
// grid, and takes them alone for its lines. All other rules become areas. Returns whether it did.
bool RebuildImageTableGrid(TableRegion& region);

}  // namespace layout
