#pragma once

// Two neighbouring columns, and the lines that run across the gap between them.

#include <span>

#include "layout/basics/geometry.h"
#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// Where one line stands at different heights in the two, such as a large word beside small text, both
// profiles get a band in common.
void BridgeStaggeredBands(const ColumnContext& context, ColumnBlock& a, ColumnBlock& b);

// Notes where small pieces stand above each other in such a line: a fraction, an exponent.
void RecordInLinePieceGroups(const ColumnContext& context, std::span<const ColumnBlock> columns);
// Around each group so far that may reach into these rows, the lines and the columns with it. Gaps inside
// divide no columns. Holds until the next group is noted.
std::span<const CJXQDFLR_Rect> InLinePieceGroups(const ColumnContext& context,
                                                 const CJXQDFLR_FloatRange& rows);

}  // namespace layout::ColumnSplit
