#pragma once

#include <vector>

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// A list as its labels show it: equal bullets, or numbers that count on, straight below each other.
struct ItemColumn {
  CJXQDFLR_FloatRange labels;  // their place along the lines, with the text that was written with them
  CJXQ_WideString last_label;
  std::vector<int> lines;    // in which an item begins
  CJXQDFLR_FloatRange rows;  // around these lines
};

// The blank between two lists that stand side by side, each read from the top down:
//
//   1. Boats     4. Nets
//   2. Crews     5. Ropes
//   3. Sails     6. Tar
struct ListGutter {
  CJXQDFLR_FloatRange gap;   // along the lines
  CJXQDFLR_FloatRange rows;  // from the first row of items that both have to the last
};

// The lists of a region, from left to right. Numbers that go on across the lines make none.
struct RegionLists {
  explicit RegionLists(const ColumnContext& context);

  std::vector<ItemColumn> lists;
  std::vector<ListGutter> gutters;
};
const RegionLists& ListsIn(const ColumnContext& context);

}  // namespace layout::ColumnSplit
