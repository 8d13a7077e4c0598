#pragma once

// Tables with rules between their rows. The first row, or the last one, may stand outside:
//
//   Item      Price    Stock
//   ────────────────────────
//   Bolt       12.5      340
//   ────────────────────────
//   Nut        12.7      344

#include <optional>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

struct RuledRows {
  CJXQDFLR_Rect box;  // of the table on the page, with the rows outside its rules
  bool is_open_above = false, is_open_below = false;
  // Where the grid begins when the names of its rows stand left of it.
  std::optional<float> grid_left = std::nullopt;
};

// Returns the first such table from the top, or nothing. One that has rules at both ends is found only when
// each of its rows has, or when column lines part its titles but not its other rows. Below a single rule
// there must be at least three even rows in three columns. A grid that is drawn is found when the names of
// its rows stand left of it.
std::optional<RuledRows> FindRuledRows(ElementSpan elements);

// Returns whether several tables with the same sides stand above each other in a frame that touches none of
// them. All their rows have rules above and below.
bool AreTablesInFrame(ElementSpan elements, const CJXQDFLR_Rect& frame);

// Horizontal rules from the top; pieces that were drawn cell by cell are joined.
std::vector<CJXQDFLR_Rect> FindLongRules(ElementSpan elements);

}  // namespace layout
