#pragma once

#include <span>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/columnsplit/fwd.h"
#include "layout/columnsplit/tables/text_table.h"

namespace layout::ColumnSplit {

// A box that a detection service took for a table by its looks, in the region's reading frame.
struct TableBox {
  CJXQDFLR_Rect box;
  TextTable::Kind kind = TextTable::Kind::kDetected;
};

// Returns those in the section that was divided into columns of which the region is one, without those that
// hold something else. Looked for once. What one region refuses is not offered to another.
std::span<const TableBox> GetAcceptedTableBoxes(const ColumnContext& context);

}  // namespace layout::ColumnSplit
