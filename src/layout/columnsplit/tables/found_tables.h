#pragma once

#include <span>
#include <vector>

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// Tables without rules. The lite edition looks for none.

// The tables in boxes that a detection service named (detected/candidate_boxes.h), of the section that was
// divided into columns of which the region is one. Looked for once.
std::span<const TextTable> DetectBorderlessTables(const ColumnContext& context);
// Returns how far these reach across the lines of the region.
std::vector<CJXQDFLR_FloatRange> CENBTable_DetectTables(const ColumnContext& context);
// The same without those that are none at a second look.
std::vector<CJXQDFLR_FloatRange> TablesToCutOut(const ColumnContext& context);

// Returns what the tables over `band` have along the lines, but for the first and the last stretch of each.
std::vector<CJXQDFLR_FloatRange> InnerTableCellsOver(const ColumnContext& context,
                                                     const CJXQDFLR_FloatRange& band);

// The region may itself be a part of such a table. What do its columns cover along the lines? Else it is
// empty.
CJXQDFLR_RangeList GetRegionBorderlessTableRanges(const ColumnContext& context);

}  // namespace layout::ColumnSplit
