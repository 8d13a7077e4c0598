#pragma once

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Collects what the lines cover, unless the blank there parts two long columns: text that runs over a gutter.
void CollectUnseparatedLineExtents(const ColumnContext& context, CJXQDFLR_RangeList& covered);

}  // namespace layout::ColumnSplit
