#pragma once

#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// Whether what lines up in columns is something other than a table without rules: a table of contents,
// options of a question, names, formulas with their numbers, a table with rules.
bool RejectTable(ColumnContext& context, const TextTable& table);

bool IsContentsPage(ColumnContext& context, const TextTable& table);

}  // namespace layout::ColumnSplit
