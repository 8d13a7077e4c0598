#pragma once

#include <span>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// Tables without rules. The lite edition looks for none.

// A box that was taken for a table by its looks, in the region's reading frame.
struct TableBox {
  CJXQDFLR_Rect box;
  TextTable::Kind kind = TextTable::Kind::kDetected;
};
// Those in a region. Whoever recognises tables by their looks adds them before the region is divided.
struct TableBoxes {
  std::vector<TableBox> boxes;
};
std::span<const TableBox> GetAcceptedTableBoxes(ColumnContext& context);

// The tables in such boxes, of the section that was divided into columns of which the region is one. Looked
// for once.
std::span<const TextTable> DetectBorderlessTables(ColumnContext& context);
// How far these reach across the lines of the region, without those that are none at a second look.
std::vector<CJXQDFLR_FloatRange> CENBTable_DetectTables(ColumnContext& context);

// What the tables over `band` have along the lines, but for the first and the last stretch of each.
std::vector<CJXQDFLR_FloatRange> InnerTableCellsOver(ColumnContext& context, const CJXQDFLR_FloatRange& band);

// The region may itself be a part of such a table. What do its columns cover along the lines? Else it is
// empty.
CJXQDFLR_RangeList GetRegionBorderlessTableRanges(ColumnContext& context);

}  // namespace layout::ColumnSplit
