#pragma once

#include <vector>

#include "layout/columnsplit/tables/found_tables.h"

namespace layout::ColumnSplit {

// Where the lines of a region leave the same blanks, one below the other, and have three columns or more.
// For pages that nobody has looked at for tables.
std::vector<TableBox> SearchTextForTables(ColumnContext& context);

}  // namespace layout::ColumnSplit
