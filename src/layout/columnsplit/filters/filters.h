#pragma once

// All gap filters, in the order of their chains: see gap_filter.h.

#include "layout/columnsplit/filters/gap_filter.h"

namespace layout::ColumnSplit {

using GapTest = bool(const Gap& gap);
using GapFilter = void(GapRun& run);

// ---- first/: gaps between columns, and between the pieces of a block

GapFilter CJXQDFLR_NoSence_FOFilter;              // too narrow to mean anything
GapTest CJXQDFLR_GroupRect_FOFilter;              // between a text and what is raised or lowered in it
GapFilter CJXQDFLR_RltspRObjIdxSuccess_FOFilter;  // the page was written across the gap
GapFilter CJXQDFLR_OneLineNorm_FOFilter;          // the region is no higher than a line
GapFilter CJXQDFLR_OneLineMidPriority_FOFilter;   // beside a dash or bullet between two texts
GapFilter CJXQDFLR_OneLineOfTBRow_FOFilter;       // in the head of a table, but not between its keys
GapTest CJXQDFLR_ShallowMultLine_FOFilter;        // a wide blank in a few lines, or behind a drop capital
GapTest CJXQDFLR_ShallowLoose_FOFilter;           // loosely set lines that read on
GapTest CJXQDFLR_EnglishWord_FOFilter;            // a blank between words like the others in the line
GapFilter CJXQDFLR_TBReadingOrderFilter;          // one cell of a table that shows in other rows
GapTest CJXQDFLR_TBSurnameFilter;                 // Chinese names set apart
GapFilter CJXQDFLR_SucObjIdxGapFilter;            // written in order, and it looks like a known layout

// ---- second/: gaps between bands of lines

GapFilter CJXQDFLR_TLine_SOFilter;        // inside a line of text
GapTest CJXQDFLR_NoSenceGap_SOFilter;     // narrower than any blank between lines
GapTest CJXQDFLR_NoSenceDeep_SOFilter;    // between bands with hardly any content
GapFilter CJXQDFLR_LineStat_SOFilter;     // the usual blank between lines or paragraphs
GapFilter CJXQDFLR_StrictFOGap_SOFilter;  // the columns go on
GapFilter CJXQDFLR_GroupFOGap_SOFilter;   // ... if one looks at the bands around too

}  // namespace layout::ColumnSplit
