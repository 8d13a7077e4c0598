#pragma once

#include <array>
#include <map>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"

namespace layout {

struct CJXQDFLR_TableCell {
  // The indices of the lines around the cell: a cell in the first row has rows {0, 1}.
  CJXQDFLR_IntRange rows, columns;
};

// In the order of their top left corners, row by row. Where two overlap, the later one counts.
using TableCells = std::vector<CJXQDFLR_TableCell>;

// Which elements draw the lines of a table, by the axis along which a line runs.
struct LineMembers {
  // Two thin rules that run side by side.
  struct DoubleRule {
    CJXQDFLR_IntRange band;  // the pixels from one to the other
    std::array<ElementList, 2> rules;
  };

  PerAxis<std::map<int, ElementList>> lines;         // by position
  PerAxis<std::vector<DoubleRule>> double_rules;     // in ascending order
  PerAxis<std::map<int, CJXQDFLR_IntRangeSet>> ink;  // of lines that somebody has asked about
};

}  // namespace layout
