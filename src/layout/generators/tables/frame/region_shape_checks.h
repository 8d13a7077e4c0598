#pragma once

// What the rulings of a region look like as a whole.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether a lone rule stands outside the grid, which has a closed frame of its own.
bool HasFramedInnerTable(const TableRegion& region);

// Returns whether rulings go on at most crossings within the grid, as in a table. Where they end in corners
// instead, and many of them are the sides of boxes, the region is a drawing.
bool HasFewLooseEnds(const TableRegion& region);

// Returns whether the rulings that were there from the first make more than two rows.
bool HasRowStructure(const TableRegion& region);

}  // namespace layout
