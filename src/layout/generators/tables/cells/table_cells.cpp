/*
 * Joins the meshes of a segment grid into rectangular cells in one pass, row by row and from left
 * to right. A mesh with a ruling above it and one to its left starts a cell; otherwise the cell
 * above, the one to the left or both grow over it. CellFinder keeps the owner of each mesh, and
 * the pass reads it back to learn which cell must grow, so each change to a cell is assigned there
 * at once. A finder can also be made from finished cells.
 */
#include "layout/generators/tables/cells/table_cells.h"

#include <algorithm>

namespace layout {
namespace {

int GridEnd(const TableCells& cells, CJXQDFLR_IntRange CJXQDFLR_TableCell::*span) {
  int end = 0;
  for (const CJXQDFLR_TableCell& cell : cells) end = std::max(end, (cell.*span).end);
  return end;
}

bool OneBeginsInEachRow(const TableCells& cells) {
  // With no cells this list is empty and passes; the count in BuildTableCells refuses that case.
  std::vector<bool> begins(GridEnd(cells, &CJXQDFLR_TableCell::rows));
  for (const CJXQDFLR_TableCell& cell : cells) begins[cell.rows.begin] = true;
  return std::ranges::all_of(begins, std::identity());
}

}  // namespace

// The grid is as large as the furthest cell end, so rows or columns beyond the last cell are
// outside it.
CellFinder::CellFinder(const TableCells& cells)
    : CellFinder(GridEnd(cells, &CJXQDFLR_TableCell::rows), GridEnd(cells, &CJXQDFLR_TableCell::columns)) {
  for (int i = 0; i < std::ssize(cells); ++i) Assign(i, cells[i].rows, cells[i].columns);
}

void CellFinder::Assign(int cell, CJXQDFLR_IntRange rows, CJXQDFLR_IntRange columns) {
  for (int row = rows.begin; row < rows.end; ++row) {
    for (int column = columns.begin; column < columns.end; ++column) {
      int& owner = owners_[static_cast<size_t>(row) * columns_ + column];
      // The higher index wins in either order of calls, and a free mesh holds -1, which gives way
      // to a cell's index.
      owner = std::max(owner, cell);
    }
  }
}

int CellFinder::FindCellAt(int row, int column) const {
  if (row < 0 || row >= rows_ || column < 0 || column >= columns_) return -1;
  return owners_[static_cast<size_t>(row) * columns_ + column];
}

int CellFinder::FindNeighbour(const CJXQDFLR_TableCell& cell, Side side) const {
  switch (side) {
    case Side::Left:
      return FindCellAt(cell.rows.begin, cell.columns.begin - 1);
    case Side::Bottom:
      return FindCellAt(cell.rows.end, cell.columns.begin);
    case Side::Right:
      return FindCellAt(cell.rows.begin, cell.columns.end);
    default:
      return FindCellAt(cell.rows.begin - 1, cell.columns.begin);
  }
}

PixelRect GetCellPixelRect(const RulingGrid& rulings, const CJXQDFLR_TableCell& cell) {
  const std::vector<int>&rows = rulings.rows(), &columns = rulings.columns();
  // A grid has one line more than meshes, so the end of a span is the index of its closing line.
  // With columns at 10, 50 and 90, the span {0, 2} reaches from 10 to 90.
  return PixelRect::FromRanges(Axis::X, {columns[cell.columns.begin], columns[cell.columns.end]},
                               {rows[cell.rows.begin], rows[cell.rows.end]});
}

bool BuildTableCells(const SegmentGrid& segments, TableCells& cells) {
  cells.clear();
  // Without lines the difference would be -1, which must not become a size.
  CellFinder finder(std::max(segments.rows() - 1, 0), std::max(segments.columns() - 1, 0));

  const auto grow_down = [&](int index, int row) {
    CJXQDFLR_TableCell& cell = cells[index];
    if (cell.rows.ContainsValue(row)) return;
    cell.rows.AddIndex(row);
    // The new row is taken over the full width of the cell. That keeps the cell a rectangle,
    // though it may then overlap another.
    finder.Assign(index, CJXQDFLR_IntRange::At(row), cell.columns);
  };
  const auto grow_right = [&](int index, int column) {
    CJXQDFLR_TableCell& cell = cells[index];
    if (cell.columns.ContainsValue(column)) return;
    cell.columns.AddIndex(column);
    finder.Assign(index, cell.rows, CJXQDFLR_IntRange::At(column));
  };

  for (int row = 0; row < segments.rows() - 1; ++row) {
    for (int column = 0; column < segments.columns() - 1; ++column) {
      // The outer edge counts as ruled, so that the first mesh starts a cell and the lookups above
      // and to the left below stay inside the grid and find an owner.
      const bool has_top = row == 0 || segments.IsDrawn(Axis::X, row, column);
      const bool has_left = column == 0 || segments.IsDrawn(Axis::Y, row, column);
      if (has_top && has_left) {
        cells.push_back({CJXQDFLR_IntRange::At(row), CJXQDFLR_IntRange::At(column)});
        finder.Assign(static_cast<int>(cells.size()) - 1, cells.back().rows, cells.back().columns);
        continue;
      }
      if (!has_top) grow_down(finder.FindCellAt(row - 1, column), row);
      // With both rulings missing both cells may grow over this mesh, and the later one holds it.
      if (!has_left) grow_right(finder.FindCellAt(row, column - 1), column);
    }
  }
  return OneBeginsInEachRow(cells) && cells.size() >= 2;
}

}  // namespace layout
