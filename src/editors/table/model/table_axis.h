#pragma once

// A table seen along its columns or along its rows, so that what holds for both is written once:
//
//   for (const TableAxis along : {TableAxis(table, Axis::X), TableAxis(table, Axis::Y)}) ...
//
// "Lines" are columns along X and rows along Y. Positions grow with their index: x for columns, -y for rows.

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

  // ---- Where the lines lie. Edge i is before line i; the last one ends the table. ----
  float GetEdge(int index) const;
  void SetEdge(int index, float position) const;
  float GetSize(int line) const { return GetEdge(line + 1) - GetEdge(line); }
  // Also negative. All edges from this one on move.
  void ShiftEdges(int from, float by) const;

  // ---- The grid. Cells stay as they are: their owner places them. ----
  TableGridRecord& At(int line, int across) const {
    return IsColumns() ? table_.grid.At(across, line) : table_.grid.At(line, across);
  }
  using Records = std::vector<TableGridRecord>;  // of one line
  Records GetRecords(int line) const;
  // A new line before this one, or at the end; those after it move away.
  void InsertLine(int before, float size, const Records& records) const;
  // Those after it close up.
  void RemoveLine(int line) const;

 private:
  CJXQPDF_TableEditHandle& table_;
  base::Axis axis_;
};
