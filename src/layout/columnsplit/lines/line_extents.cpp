/*
 * Gathers the horizontal stretches covered by the lines, leaving out pieces that run across a
 * gutter. Gutters are the gaps between neighbouring strips that each cover more than three base
 * units. A line whose size stands out from its neighbours is added whole, even across a gutter.
 */
#include "layout/columnsplit/lines/line_extents.h"

#include "layout/basics/range_gaps.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

void CollectUnseparatedLineExtents(const ColumnContext& context, CJXQDFLR_RangeList& covered) {
  const float long_column = 3 * context.base_unit;
  const ColumnStrips& columns = GapContextStrips(context, Axis::X);
  CJXQDFLR_RangeList gutters;
  for (const RangeGap& gap : Gaps(columns.ranges)) {
    if (columns.items[gap.index].covered_length > long_column &&
        columns.items[gap.index + 1].covered_length > long_column) {
      gutters.InsertRange(gap.range);
    }
  }
  for (const ColumnTextLine& line : context.lines) {
    if (IsFontSizeIsolatedLine(context, line)) {
      covered.AddAll(line.profile);
      continue;
    }
    CJXQDFLR_RangeList pieces;
    for (const CJXQDFLR_FloatRange& piece : line.profile) {
      // A piece that merely touches a gutter's edge stays within its column and is kept.
      const CJXQDFLR_IntRange over = IndicesOver(gutters, piece, Touching::DoesNotCount);
      if (!over.HasLength()) pieces.Append(piece);
    }
    covered.AddAll(pieces);
  }
}

}  // namespace layout::ColumnSplit
