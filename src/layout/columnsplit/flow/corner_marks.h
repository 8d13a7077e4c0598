#pragma once

#include "base/axis.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

using base::Axis;

// Some pages have two strokes in each corner that show where the page is to be trimmed, or where its text
// begins. Along an axis of the region these cover two ranges, in reading order; the list is empty for a page
// without such marks.
const CJXQDFLR_RangeList& CornerMarkRanges(const ColumnContext& context, Axis axis);

}  // namespace layout::ColumnSplit
