#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether the rulings of a region make no single table. Where blank bands part it, they are noted in
// its `gap_bands`, and `gap_split_pending` is set; else the region is none at all.
bool DetectSeparateRulingGroups(TableRegion& region);

}  // namespace layout
