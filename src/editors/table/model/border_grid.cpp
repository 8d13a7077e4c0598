/*
 * Turns the cells of a table into a grid of lines and units, and answers questions about that
 * grid. BuildGrid counts the rows and columns, gathers the positions at which cells start or end,
 * lets FillGaps complete them, and then copies the borders of each cell into the units that it
 * covers. The records must have their size before CopyBordersToGrid runs, because it skips units
 * that the grid doesn't have.
 */
#include "editors/table/model/border_grid.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "editors/table/model/table_edit_handle.h"

int TableGridRecord::GetShownMask() const {
  int mask = 0;
  // A unit with only its left and top borders shown gives 1 | 8 = 9.
  for (const base::Side side : base::kSides) mask |= sides[side].shown ? editors::MaskBit(side) : 0;
  return mask;
}

CJXQ_FloatRect TableBorderGrid::GetRect(int row, int column, int row_span, int column_span) const {
  const int end_row = row + row_span, end_column = column + column_span;
  // Tests the last unit that is covered, not the line behind it: a table of 3 rows has 4 lines, so
  // end_row may be 3 while row 3 doesn't exist.
  if (!Has(row, column) || row_span < 1 || column_span < 1 || !Has(end_row - 1, end_column - 1)) return {};
  return {xs[column], xs[end_column], ys[end_row], ys[row]};
}

bool TableBorderGrid::HasDrawnLines() const {
  for (int row = 0; row < CountRows(); ++row) {
    for (int column = 0; column < CountColumns(); ++column) {
      const TableGridRecord& unit = At(row, column);
      // Inserted lines hold -1, which equals no index, so one of them is enough to return false.
      if (unit.drawn_row != row || unit.drawn_column != column) return false;
    }
  }
  return true;
}

namespace {

using Positions = std::vector<std::optional<float>>;

// Distributes lines at which no cell starts or ends evenly between their neighbours. Those at the end of the
// table add nothing to its size.
std::vector<float> FillGaps(const Positions& known, bool descending) {
  std::vector<float> lines(known.size());
  const auto first = std::ranges::find_if(known, [](const auto& line) { return line.has_value(); });
  // With no known line at all, every position stays 0.
  if (first == known.end()) return lines;
  size_t last = first - known.begin();
  std::fill_n(lines.begin(), last + 1, **first);
  for (size_t i = last + 1; i < known.size(); ++i) {
    if (!known[i]) continue;
    const float step = (*known[i] - lines[last]) / static_cast<float>(i - last);
    for (size_t k = last + 1; k < i; ++k) lines[k] = lines[last] + step * static_cast<float>(k - last);
    lines[i] = *known[i];
    last = i;
  }
  std::fill(lines.begin() + static_cast<std::ptrdiff_t>(last), lines.end(), lines[last]);
  // Cells that overlap can give positions that run backwards. Sorting restores the order that the
  // grid promises.
  descending ? std::ranges::sort(lines, std::greater()) : std::ranges::sort(lines);
  return lines;
}

}  // namespace

bool CJXQPDF_TableEditHandle::BuildGrid() {
  // The span of a cell may exceed the table.
  int row_count = 0, column_count = 0;
  ForEachCell([&](const CellPtr& cell) {
    row_count = std::max(row_count, cell->row + 1);
    column_count = std::max(column_count, cell->column + 1);
  });
  // Dividing avoids the overflow that row_count * column_count could cause. With 3 columns, up to
  // 21845 rows pass. The tests for less than 1 come first, so nothing is divided by 0, and a
  // refusal leaves the old grid as it was.
  if (row_count < 1 || column_count < 1 || row_count > TableBorderGrid::kMaxUnits / column_count)
    return false;

  Positions across(column_count + 1), down(row_count + 1);
  ForEachCell([&](const CellPtr& cell) {
    // This changes the cell itself. In a table of 4 rows, a cell in row 2 keeps a span of 2 at
    // most, so the indices below stay within `down`.
    cell->row_span = std::clamp(cell->row_span, 1, row_count - cell->row);
    cell->column_span = std::clamp(cell->column_span, 1, column_count - cell->column);
    const CJXQ_FloatRect rect = cell->GetRect().Normalized();
    // Where several cells share a line, the one visited last decides its position.
    across[cell->column] = rect.left;
    across[cell->column + cell->column_span] = rect.right;
    down[cell->row] = rect.top;
    down[cell->row + cell->row_span] = rect.bottom;
  });
  grid.xs = FillGaps(across, /*descending=*/false);
  grid.ys = FillGaps(down, /*descending=*/true);

  grid.rows.assign(row_count, TableBorderGrid::Row(column_count));
  for (int row = 0; row < row_count; ++row) {
    for (int column = 0; column < column_count; ++column) {
      grid.At(row, column).drawn_row = row;
      grid.At(row, column).drawn_column = column;
    }
  }
  ForEachCell([&](const CellPtr& cell) { CopyBordersToGrid(*cell); });
  RecomputeGeometry();
  return true;
}

void CJXQPDF_TableEditHandle::CopyBordersToGrid(const Cell& cell) {
  using base::Side;
  for (int row = cell.row; row <= cell.LastRow(); ++row) {
    for (int column = cell.column; column <= cell.LastColumn(); ++column) {
      if (!grid.Has(row, column)) continue;
      base::PerSide<TableBorderSide>& sides = grid.At(row, column).sides;
      sides = cell.sides;
      // There are no borders within a merged cell.
      sides.left.shown = sides.left.shown && column == cell.column;
      // In a cell over columns 1 and 2, only column 1 may show the left border and only column 2
      // the right one.
      sides.right.shown = sides.right.shown && column == cell.LastColumn();
      sides.top.shown = sides.top.shown && row == cell.row;
      sides.bottom.shown = sides.bottom.shown && row == cell.LastRow();
    }
  }
}
