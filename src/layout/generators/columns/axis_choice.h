#pragma once

#include "layout/columnsplit/context/column_context.h"

namespace layout {

// Is the region first cut into columns (X), or into bands of lines (Y)? A heading over two columns has to be
// cut off before the columns can be; the columns of a table, or of a double page, go first.
Axis ChooseFirstAxis(const ColumnSplit::ColumnContext& context);

}  // namespace layout
