#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// How much lines read as the rows of a table without rules.
struct TableRows {
  float share = 0;             // of the lines that have the table's columns
  CJXQDFLR_RangeList columns;  // empty when there is no table
};
TableRows EvaluateNBTBLineParse(ColumnContext& context, std::span<ColumnTextLine> lines);

}  // namespace layout::ColumnSplit
