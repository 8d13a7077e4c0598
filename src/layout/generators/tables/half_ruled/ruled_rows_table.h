#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether the section is a table as FindRuledRows knows it, and nothing else.
bool IsRuledRowsTable(const Attempt& attempt);

// Draws the rules that such a table lacks above its titles and below its last row into the region's picture.
// Returns whether it is one.
bool CloseOpenRows(TableRegion& region);

// Cuts a section above and below such a table.
namespace RuledRowsCut {
bool Run(Attempt& attempt);
}  // namespace RuledRowsCut

}  // namespace layout
