#pragma once

// What the finders of grids and the tests of their rows share.

#include <optional>

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Removes what lies inside one line of text, such as symbols.
void DropRangesInsideOneLine(const ColumnContext& region, CJXQDFLR_RangeList& rows);
// Returns whether all graphics of the column are symbols within its text.
bool IsInlineGraphicsBlock(const ColumnContext& region, const ColumnBlock& column);
// Removes the columns for which that holds. False when a range is not in one column.
bool DropInlineGraphicsRanges(const ColumnContext& region, CJXQDFLR_RangeList& columns);

// Returns what the figures and rules over `range` cover of that axis, as far as they stand at `cross_range`.
// Nothing where there is no block.
std::optional<CJXQDFLR_RangeList> FiguresAt(const ColumnContext& region, const CJXQDFLR_FloatRange& range,
                                            Axis axis, const CJXQDFLR_FloatRange& cross_range);

}  // namespace layout::ColumnSplit
