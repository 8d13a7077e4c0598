#pragma once

#include <vector>

#include "layout/basics/ranges.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// How far the tables without rules reach across the lines of the region, without those that are none at a
// second look.
std::vector<CJXQDFLR_FloatRange> CENBTable_DetectTables(ColumnContext& context);

}  // namespace layout::ColumnSplit
