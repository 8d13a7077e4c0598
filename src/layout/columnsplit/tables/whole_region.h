#pragma once

#include <vector>

#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// The region as one table without rules, if it reads as one: three columns or more, and lines that were
// written across them. Empty otherwise.
std::vector<TextTable> FindTableOfWholeRegion(const ColumnContext& context);

}  // namespace layout::ColumnSplit
