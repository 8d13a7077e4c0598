/*
 * Lets one piece of code work on rows or on columns by picking the matching fields of the table
 * and its grid. Positions grow with the index on both axes, because those of rows are negated.
 * InsertLine and RemoveLine change edges and records together, but leave the cells as they are.
 */
#include "editors/table/model/table_axis.h"

#include <algorithm>

int TableAxis::NextStart(int line) const {
  return IsColumns() ? table_.NextColumnStart(line) : table_.NextRowStart(line);
}
CJXQ_FloatRect TableAxis::Band(int line, bool exact) const {
  return IsColumns() ? table_.ColumnRect(line, exact) : table_.RowRect(line, exact);
}

void TableAxis::Place(Cell& cell, int first, int span) const {
  (IsColumns() ? cell.column_span : cell.row_span) = span;
  IsColumns() ? cell.SetPosition(cell.row, first) : cell.SetPosition(first, cell.column);
}

float TableAxis::GetEdge(int index) const {
  // Row edges 700 and 680 read as -700 and -680, so a size is the later edge less the earlier one.
  return IsColumns() ? table_.grid.xs[index] : -table_.grid.ys[index];
}

void TableAxis::SetEdge(int index, float position) const {
  IsColumns() ? table_.grid.xs[index] = position : table_.grid.ys[index] = -position;
}

void TableAxis::ShiftEdges(int from, float by) const {
  for (int i = from; i <= Count(); ++i) SetEdge(i, GetEdge(i) + by);
}

TableAxis::Records TableAxis::GetRecords(int line) const {
  TableBorderGrid& grid = table_.grid;
  if (!IsColumns()) return grid.rows[line];
  Records records;
  // These are copies, so changing them doesn't change the grid.
  for (const TableBorderGrid::Row& row : grid.rows) records.push_back(row[line]);
  return records;
}

void TableAxis::InsertLine(int before, float size, Records records) const {
  TableBorderGrid& grid = table_.grid;
  for (TableGridRecord& record : records) (IsColumns() ? record.drawn_column : record.drawn_row) = -1;
  // Read before the shift. With edges 0, 50, 100, a line of 20 before index 1 gives 0, 70, 120,
  // and putting 50 back makes 0, 50, 70, 120.
  const float position = GetEdge(before);
  ShiftEdges(before, size);
  if (IsColumns()) {
    // For a column, `records` must hold one entry for each row of the grid.
    for (size_t row = 0; row < grid.rows.size(); ++row)
      grid.rows[row].insert(grid.rows[row].begin() + before, records[row]);
    grid.xs.insert(grid.xs.begin() + before, position);
  } else {
    grid.rows.insert(grid.rows.begin() + before, records);
    grid.ys.insert(grid.ys.begin() + before, -position);
  }
}

void TableAxis::RemoveLine(int line) const {
  TableBorderGrid& grid = table_.grid;
  ShiftEdges(line + 1, -GetSize(line));
  if (IsColumns()) {
    for (TableBorderGrid::Row& row : grid.rows) row.erase(row.begin() + line);
    grid.xs.erase(grid.xs.begin() + line);
  } else {
    grid.rows.erase(grid.rows.begin() + line);
    grid.ys.erase(grid.ys.begin() + line);
  }
}
