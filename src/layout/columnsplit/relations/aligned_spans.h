#pragma once

// Rules above each other that cover the same stretches of the lines: the rows of a form, the head and the
// foot of a table. The spans reach from the first such band of rules to the last one.

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// All of them.
const CJXQDFLR_RangeList& GetAlignedSpans(const ColumnContext& context);
// Returns those whose rules reach over all content between them, or whose content stands in columns.
const CJXQDFLR_RangeList& GetEnclosingSpans(const ColumnContext& context);
// Returns those whose lines are the rows of a table without rules.
const CJXQDFLR_RangeList& GetTableLineSpans(const ColumnContext& context);
// Returns those between two unbroken rules that reach over all content between them.
const CJXQDFLR_RangeList& GetSingleRangeSpans(const ColumnContext& context);

}  // namespace layout::ColumnSplit
