/*
 * Takes the strips that corner marks give along an axis and tells whether a gap lies between one
 * of these strips and the text.
 */
#include "layout/columnsplit/relations/page_corners.h"

#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/flow/corner_marks.h"

namespace layout::ColumnSplit {

CJXQDFLR_RangeList StripsOfPageCorners(const ColumnContext& context, Axis axis) {
  return CornerMarkRanges(context, axis);
}

bool IsGapBetweenCornerMarks(const ColumnContext& context, const CJXQDFLR_FloatRange& gap, Axis axis) {
  const CJXQDFLR_RangeList corners = StripsOfPageCorners(context, axis);
  if (corners.Count() != 2 || !RangesOverlap(gap, corners.GapAt(0), Touching::DoesNotCount)) return false;
  const CJXQDFLR_RangeList& content = GapContextRangesForAxis(context, axis);
  const int before = IndexOfGapHolding(content, gap);
  // A negative index means that no gap of the content holds this one. Otherwise the ranges at
  // before and before + 1 are its two neighbours.
  return before >= 0 &&
         (corners.At(0).Contains(content.At(before)) || corners.At(1).Contains(content.At(before + 1)));
}

}  // namespace layout::ColumnSplit
