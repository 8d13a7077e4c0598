#pragma once

// The grid of a table: the positions of its lines, and the borders on all sides of each unit. A merged cell
// covers several units.
//
// All rulings on the page follow the grid. To widen a column, move the edges on its right.

#include <vector>

#include "base/axis.h"
#include "base/geometry.h"
#include "editors/section_merge/layout_records.h"

namespace editors {

// The bits are 1 left, 2 bottom, 4 right, 8 top.
constexpr int MaskBit(base::Side side) { return 1 << static_cast<int>(side); }

}  // namespace editors

struct TableGridRecord {
  bool operator==(const TableGridRecord&) const = default;
  int GetShownMask() const;

  base::PerSide<TableBorderSide> sides;
  float growth = 0;  // the row is so much higher than it was before somebody typed into it
  int drawn_row = -1, drawn_column = -1;  // where the page has drawn it; -1 in inserted lines
};

class TableBorderGrid {
 public:
  using Row = std::vector<TableGridRecord>;
  // Larger tables can't be edited.
  static constexpr int kMaxUnits = 65'536;

  bool operator==(const TableBorderGrid&) const = default;

  int CountRows() const { return static_cast<int>(rows.size()); }
  int CountColumns() const { return xs.empty() ? 0 : static_cast<int>(xs.size()) - 1; }
  bool Has(int row, int column) const {
    return row >= 0 && row < CountRows() && column >= 0 && column < CountColumns();
  }
  // Returns an empty rectangle outside of the grid.
  CJXQ_FloatRect GetRect(int row, int column, int row_span = 1, int column_span = 1) const;
  // Returns whether no row and no column has been inserted or removed since the page has drawn the table.
  bool HasDrawnLines() const;
  TableGridRecord& At(int row, int column) { return rows[row][column]; }
  const TableGridRecord& At(int row, int column) const { return rows[row][column]; }

  std::vector<float> xs;  // the edges of columns from the left, one more than there are columns
  std::vector<float> ys;  // the edges of rows from the top, in descending order
  std::vector<Row> rows;  // one record for each unit
};
