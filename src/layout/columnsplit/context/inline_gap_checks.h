#pragma once

// What do the text lines have at a gap between blocks?

#include "base/function_ref.h"
#include "layout/columnsplit/context/column_block.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

using GapWidthTest = base::FunctionRef<bool(const CJXQDFLR_FloatRange&)>;

// Returns how many lines over `band` break at `gap` with a blank that passes.
MatchCount CountLinePairsPassing(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                 const CJXQDFLR_FloatRange& band, GapWidthTest test);
// The same for the lines that run over both of two neighbouring columns.
int CountLinePairsBetweenBlocks(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                                GapWidthTest test);

// Returns whether every wide blank of a line has its counterpart in another one. `by_edges` asks for the same
// place of an edge, otherwise an overlap is enough.
bool AreWideLineGapsMatched(const ColumnContext& context, const ColumnTextLine& line,
                            const ColumnTextLine& other, bool by_edges = false);

// Returns whether the region is the first column of its row, and so on up the tree. The fallback for a region
// that is no column.
bool IsLeadingSpanCell(const ColumnContext& context, bool fallback);

}  // namespace layout::ColumnSplit
