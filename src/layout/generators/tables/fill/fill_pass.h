#pragma once

// The search for the rows and columns of a part that is known to be a table.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Columns first, then rows. Then both once more from the first lines on, since a header, or a first column,
// may have hidden what the rest shows. Tables with nothing ruled have a search of their own.
void FillGrid(Fill& fill, const Area& part);
// That search: it also parts the words of the header from the numbers below them.
void FillBorderlessGrid(Fill& fill, const Area& part);

// Returns how many of the first rows are left out in turn, at most `count`: none or one where the grid is
// clear.
int ChooseRowRerunCount(const Area& part, int count);

}  // namespace layout
