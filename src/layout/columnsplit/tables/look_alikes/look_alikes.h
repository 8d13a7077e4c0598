#pragma once

// Much text lines up in columns and is no table: contents, lists, forms, articles side by side.

#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// Returns whether a table that was built from text alone is something else.
bool RejectTable(const ColumnContext& context, const TextTable& table);

// The same for one that was built in a box which looks like a table. The looks count too, so that less is
// asked of a table whose rows fit its rules or its shading, and more where the box may be a page's header.
bool RejectBox(const ColumnContext& context, const TextTable& table);

// Returns whether the table lies between two rules that frame a part of the region.
bool IsInBlockPairBand(const ColumnContext& context, const TextTable& table);

}  // namespace layout::ColumnSplit
