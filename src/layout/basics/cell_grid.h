#pragma once

// A region read as a table: the blanks or rules between its rows and columns, and the cells between them.

#include <optional>
#include <span>
#include <vector>

#include "layout/basics/ranges.h"

namespace layout {

struct GridCellRecord {
  bool IsInvalid() const { return across_columns.IsEmpty() || across_rows.IsEmpty(); }

  CJXQDFLR_IntRange rows{}, columns{};
  CJXQDFLR_FloatRange across_columns{}, across_rows{};  // from one separator to the other
};

struct CellGrid {
  std::vector<std::vector<GridCellRecord>> rows;  // a cell stands in its first row
  // Those at both ends too, in either order.
  std::vector<CJXQDFLR_FloatRange> column_separators, row_separators;
};

// Gives every place that no cell covers a cell of its own. False, and nothing changes, when there are fewer
// rows than the separators make, when a cell reaches beyond the grid, or beyond 65,536 places.
bool CellGridFillUncovered(CellGrid& grid);

// Puts the cell into a row of its grid, in the order of the columns. False when it overlaps another cell, or
// the row is that of other cells.
bool GridRowInsertCell(std::vector<GridCellRecord>& row, const GridCellRecord& cell);

// Returns the range across the rows, without invalid cells; null when there is none.
CJXQDFLR_FloatRange GridCellEnvelope(std::span<const GridCellRecord> cells);
// Returns the range between the envelopes of two rows; null when either has none.
CJXQDFLR_FloatRange GridCellEnvelopeGap(std::span<const GridCellRecord> a, std::span<const GridCellRecord> b);

}  // namespace layout
