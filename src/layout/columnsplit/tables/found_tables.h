#pragma once

#include <vector>

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// How far the tables without rules reach across the lines of the region, without those that are none at a
// second look.
std::vector<CJXQDFLR_FloatRange> CENBTable_DetectTables(ColumnContext& context);

// The region may itself be a part of such a table. What do its columns cover along the lines? Else it is
// empty.
CJXQDFLR_RangeList GetRegionBorderlessTableRanges(ColumnContext& context);

}  // namespace layout::ColumnSplit
