#pragma once

#include "layout/columnsplit/fwd.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// A detected box seldom ends where its table does. Drops the titles and notes that it holds, and takes in the
// rows that it missed. Its columns, found inside the box, tell which is which.
void FitRows(const ColumnContext& context, TextTable& table);

}  // namespace layout::ColumnSplit
