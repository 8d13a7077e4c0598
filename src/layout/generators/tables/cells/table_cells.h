#pragma once

// The cells of a table's grid. Meshes of the grid with no ruling between them belong to one cell.

#include "layout/generators/tables/ruling_grid.h"
#include "layout/generators/tables/segment_grid.h"
#include "layout/generators/tables/table_cell.h"

namespace layout {

// Replaces `cells`. False when they make no table: there are less than two, or a row in which none begins.
bool BuildTableCells(const SegmentGrid& segments, TableCells& cells);

// The pixels of the region's picture from the cell's first lines up to its last.
PixelRect GetCellPixelRect(const RulingGrid& rulings, const CJXQDFLR_TableCell& cell);

// Tells which cell covers a mesh.
class CellFinder {
 public:
  explicit CellFinder(const TableCells& cells);

  // The index of the cell; -1 when there is none, and outside the grid.
  int FindCellAt(int row, int column) const;
  // The first one beside the cell, from the left or from the top.
  int FindNeighbour(const CJXQDFLR_TableCell& cell, Side side) const;

 private:
  friend bool BuildTableCells(const SegmentGrid& segments, TableCells& cells);

  CellFinder(int rows, int columns)
      : rows_(rows), columns_(columns), owners_(static_cast<size_t>(rows) * columns, -1) {}

  // Of cells that overlap, the last one holds.
  void Assign(int cell, CJXQDFLR_IntRange rows, CJXQDFLR_IntRange columns);

  int rows_, columns_;
  std::vector<int> owners_;
};

}  // namespace layout
