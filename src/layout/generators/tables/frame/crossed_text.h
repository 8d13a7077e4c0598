#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether a line runs down through most texts beside it, as an axis does that is drawn over a page.
// Between the columns of a table the texts end at it.
bool HasRuleThroughText(const TableRegion& region);

}  // namespace layout
