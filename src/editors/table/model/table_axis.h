#pragma once

// Accesses a table by its columns or by its rows, so that algorithms for both are written only once:
//
//   for (const TableAxis along : {TableAxis(table, Axis::X), TableAxis(table, Axis::Y)}) ...
//
// A "line" is a column on axis X and a row on axis Y. Positions increase with the index of the line: they are
// x for columns and -y for rows.

#include <vector>

#include "base/axis.h"
#include "editors/table/model/table_edit_handle.h"

class TableAxis {
 public:
  using Cell = CJXQPDF_TableDataCell;

  TableAxis(CJXQPDF_TableEditHandle& table, base::Axis axis) : table_(table), axis_(axis) {}

  base::Axis axis() const { return axis_; }
  CJXQPDF_TableEditHandle& table() const { return table_; }
  bool IsColumns() const { return axis_ == base::Axis::X; }
  TableAxis Across() const { return {table_, base::Other(axis_)}; }

  // ---- Lines ----
  int Count() const { return IsColumns() ? table_.GetColumnCount() : table_.GetRowCount(); }
  int NextStart(int line) const;
  CJXQ_FloatRect Band(int line, bool exact = false) const;

  // ---- Cells ----
  int First(const Cell& cell) const { return IsColumns() ? cell.column : cell.row; }
  int Span(const Cell& cell) const { return IsColumns() ? cell.column_span : cell.row_span; }
  int Last(const Cell& cell) const { return First(cell) + Span(cell) - 1; }
  bool Covers(const Cell& cell, int line) const { return First(cell) <= line && line <= Last(cell); }
  void Place(Cell& cell, int first, int span) const;

  // ---- Sides: left and right of a column, top and bottom of a row ----
  base::Side Near() const { return IsColumns() ? base::Side::Left : base::Side::Top; }
  base::Side Far() const { return base::Opposite(Near()); }

  // ---- The positions of lines. Edge i is the one before line i; the last edge is the end of the table. ----
  float GetEdge(int index) const;
  void SetEdge(int index, float position) const;
  float GetSize(int line) const { return GetEdge(line + 1) - GetEdge(line); }
  // Moves this edge and all after it. `by` may be negative.
  void ShiftEdges(int from, float by) const;

  // ---- The grid. These do not change the positions of cells: use Place. ----
  TableGridRecord& At(int line, int across) const {
    return IsColumns() ? table_.grid.At(across, line) : table_.grid.At(line, across);
  }
  using Records = std::vector<TableGridRecord>;  // of one line
  Records GetRecords(int line) const;
  // Inserts a line before the one with this index, or at the end. The lines after it are moved.
  void InsertLine(int before, float size, Records records) const;
  // Removes a line, and moves those after it into its place.
  void RemoveLine(int line) const;

 private:
  CJXQPDF_TableEditHandle& table_;
  base::Axis axis_;
};
