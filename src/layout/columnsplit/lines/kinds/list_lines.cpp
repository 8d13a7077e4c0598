#include "layout/columnsplit/lines/kinds/list_lines.h"

namespace layout::ColumnSplit {

// List lines are not told apart yet.
bool IsListLine(ColumnContext&, ColumnTextLine&) { return false; }

}  // namespace layout::ColumnSplit
