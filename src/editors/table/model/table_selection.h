#pragma once

#include <set>
#include <vector>

#include "editors/table/model/table_cell.h"

// What a selection stores of a cell. The cell itself may have been replaced since.
struct SelectedTableCell {
  static SelectedTableCell Of(const CJXQPDF_TableDataCell& cell);
  bool operator==(const SelectedTableCell&) const = default;

  int row = -1, column = -1;
  int row_span = 1, column_span = 1;
  CJXQ_FloatRect rect;
  int background = -1;
  int border_mask = 0;
  int alignment = 0;
};

// The selected cells of a table, in the order in which they were selected.
class TableCellSelection {
 public:
  bool operator==(const TableCellSelection&) const = default;

  // Returns false if a cell at the same position is selected already.
  bool AddUnique(const CJXQPDF_TableDataCell& cell);
  const std::vector<SelectedTableCell>& GetCells() const { return cells_; }
  bool IsEmpty() const { return cells_.empty(); }
  void Clear() { cells_.clear(); }
  std::vector<CJXQ_FloatRect> CollectCellRects() const;

  struct Lines {
    std::set<int> rows, columns;
  };
  // Returns all rows and columns of the grid that selected cells cover.
  Lines CollectRowsAndColumns() const;
  // The same for commands that change whole rows or columns. A merged cell reaches into others, too: it
  // doesn't count where a narrower one tells which of them is meant, as below a title over all columns.
  Lines CollectLinesToChange() const;
  // Returns only rows and columns that are selected completely.
  Lines CollectFullRowsAndColumns(int row_count, int column_count) const;

  // All members are zero for an empty selection.
  struct Bounds {
    int first_row = 0, row_count = 0;
    int first_column = 0, column_count = 0;
  };
  Bounds GetBounds() const;

 private:
  std::vector<SelectedTableCell> cells_;
};
