#pragma once

// All gap filters, in the order of their chains: see gap_filter.h.

#include "layout/columnsplit/filters/gap_filter.h"

namespace layout::ColumnSplit {

using GapTest = bool(const Gap& gap);
using GapFilter = void(GapRun& run);

// ---- first/: gaps between columns, and between the pieces of a block

GapFilter CJXQDFLR_RltspRObjIdxSuccess_FOFilter;  // the page was written across the gap
GapFilter CJXQDFLR_TBReadingOrderFilter;          // one cell of a table that shows in other rows
GapFilter CJXQDFLR_SucObjIdxGapFilter;            // the same, and it looks like a known layout

}  // namespace layout::ColumnSplit
