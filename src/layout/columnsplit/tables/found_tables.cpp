#include "layout/columnsplit/tables/found_tables.h"

namespace layout::ColumnSplit {

// Tables without rules are not looked for yet.
std::vector<CJXQDFLR_FloatRange> CENBTable_DetectTables(ColumnContext&) { return {}; }

CJXQDFLR_RangeList GetRegionBorderlessTableRanges(ColumnContext&) { return {}; }

}  // namespace layout::ColumnSplit
