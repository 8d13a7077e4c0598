#pragma once

// Tables of numbers without any rules, but for one below the titles or above the sum. A line with a single
// text may name the rows below it:
//
//   Item      Price    Stock
//   Metals
//     Bolts    12.5      340
//     Nuts     12.7      344
//   Wood
//     Beams    15.0       12

#include <optional>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

struct OpenTable {
  // A text and the columns that it stands in.
  struct Cell {
    int row;
    CJXQDFLR_IntRange columns;
    CJXQDFLR_FloatRange extent;  // of the text, along the line
  };

  CJXQDFLR_Rect Box() const { return {columns.front(), columns.back(), rows.back(), rows.front()}; }

  int LastRow() const { return static_cast<int>(rows.size()) - 2; }
  bool IsRuled() const { return ruled_row > 0; }
  bool HasRuledSum() const { return IsRuled() && ruled_row == LastRow(); }

  std::vector<float> rows;        // their edges on the page, from the top
  std::vector<float> columns;     // the same from the left
  std::vector<Cell> cells;        // row by row, each from the left; without the empty ones
  int body_row = 0;               // the first one below the titles
  int ruled_row = 0;              // the one below the rule, if there is one: the body's first, or the sum
  bool has_column_rules = false;  // below the titles of columns, or above their sums
};

// Returns the first such table from the top, or nothing. It has three rows and three columns or more, one of
// them with numbers, and nothing else is drawn in it or next to it but rules of columns and of the sum. Two
// columns will do below a rule.
std::optional<OpenTable> FindOpenTable(ElementSpan elements);

}  // namespace layout
