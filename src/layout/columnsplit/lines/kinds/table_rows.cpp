#include "layout/columnsplit/lines/kinds/table_rows.h"

namespace layout::ColumnSplit {

// Tables are not told from text by their lines yet.
TableRows EvaluateNBTBLineParse(ColumnContext&, std::span<ColumnTextLine>) { return {}; }

}  // namespace layout::ColumnSplit
