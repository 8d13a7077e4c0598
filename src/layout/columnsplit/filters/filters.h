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

// ---- second/: gaps between bands of lines

GapFilter CJXQDFLR_TLine_SOFilter;        // inside a line of text
GapTest CJXQDFLR_NoSenceGap_SOFilter;     // narrower than any blank between lines
GapTest CJXQDFLR_NoSenceDeep_SOFilter;    // between bands with hardly any content
GapFilter CJXQDFLR_LineStat_SOFilter;     // the usual blank between lines or paragraphs
GapFilter CJXQDFLR_StrictFOGap_SOFilter;  // the columns go on
GapFilter CJXQDFLR_GroupFOGap_SOFilter;   // ... if one looks at the bands around too

}  // namespace layout::ColumnSplit
