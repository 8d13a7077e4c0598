#pragma once

#include "layout/processors/column_tables/grid_table.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {

// Returns whether it is a table made of columns that no later pass has dealt with.
bool IsOpenColumnTable(const CJXQDFLR_StructureElement& element, const ColumnWork& work);
// Returns whether there is one thing in it besides rulings.
bool HasSingleNonRuleChild(const CJXQDFLR_StructureElement& element);

// Makes a set of columns that lies within another one a table, by columns or by rows. Leaves it alone when a
// part of it has no place in the grid.
void ResplitNestedColumnSet(CJXQDFLR_StructureElement& set, WritingDirection direction, bool by_rows);

}  // namespace layout
