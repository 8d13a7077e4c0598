#pragma once

#include "layout/basics/ranges.h"
#include "layout/columnsplit/cuts/column_cut.h"

namespace layout::ColumnSplit {

// The region in two strips along an axis, with what stands in the corners of the page in one and the text in
// the other. Empty when there are no such corners.
CJXQDFLR_RangeList StripsOfPageCorners(const ColumnContext& context, Axis axis);
// Returns whether a gap parts a corner from the text.
bool IsGapBetweenCornerMarks(const ColumnContext& context, const CJXQDFLR_FloatRange& gap, Axis axis);

}  // namespace layout::ColumnSplit
