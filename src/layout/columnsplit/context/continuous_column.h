#pragma once

#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Whether the region, one of several columns, goes on what the section around it began: then it is no column
// of its own, and cut again only with good reason.
//
//   1  Apples     3.20        Each of the three was cut out as a column. Their lines
//   2  Pears      2.80        still belong together, row by row.
//   3  Cherries   7.50
bool IsContinuousColumnRegion(const ColumnContext& context);

}  // namespace layout::ColumnSplit
