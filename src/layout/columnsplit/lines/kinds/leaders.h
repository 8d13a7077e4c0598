#pragma once

// The dots, dashes or thin rules that lead from a title to its page number.

#include <optional>

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

struct LeaderMarks {
  int longest_run = 0;  // without other content between them
  int count = 0;
  int considered = 0;          // characters and drawn pieces, marks or not
  CJXQDFLR_RangeList extents;  // along the line
};

// Returns nothing when the line does not lie in one band, or has no content.
std::optional<LeaderMarks> FindLeaders(const ColumnContext& context, const ColumnTextLine& line);
// Returns what they cover when marks that follow each other closely, or at a steady pitch, are one.
CJXQDFLR_RangeList SpansOfLeaders(const LeaderMarks& leaders, const ColumnTextLine& line);

}  // namespace layout::ColumnSplit
