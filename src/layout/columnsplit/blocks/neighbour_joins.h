#pragma once

// Two neighbouring columns, and the lines that run across the gap between them.

#include <vector>

#include "layout/basics/geometry.h"
#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// Where one line stands at different heights in the two, such as a large word beside small text, both
// profiles get a band in common.
void BridgeStaggeredBands(const ColumnContext& context, ColumnBlock& a, ColumnBlock& b);

// Notes where small pieces stand above each other in such a line: a fraction, an exponent.
void RecordInLinePieceGroups(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b);
// Around each group so far, the lines and the columns with it. Gaps inside divide no columns.
const std::vector<CJXQDFLR_Rect>& InLinePieceGroups(const ColumnContext& context);

}  // namespace layout::ColumnSplit
