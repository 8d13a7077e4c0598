// Inserts rows and columns at the markers and tabs around a table.

#include <algorithm>

#include "editors/table/lines/table_operations.h"
#include "editors/table/table_controls.h"
#include "editors/table/table_editor.h"

using editors::TableZone;

// A point on one of the table's controls decides about `rows` and `first`. The arguments count
// only if it hits none, and then the line goes beside the selected cells, or without a selection
// beside the cell at the point.
bool CJXQPDF_TableEditor::InsertTableLine(Handle* handle, CJXQ_PointF point, bool rows, bool first) {
  Table* const table = TableOf(handle);
  if (!table) return false;
  const editors::TableControls controls(*table, DrawnScale());
  Cells cells;
  struct Control {
    TableZone zone;
    bool rows, first;
  };
  // The first zone that is hit wins, so the order here matters where two of them meet.
  for (const Control& control :
       {Control{TableZone::RightTab, false, false}, Control{TableZone::BottomTab, true, false},
        Control{TableZone::RowStart, true, true}, Control{TableZone::RowEnd, true, false},
        Control{TableZone::ColumnStart, false, true}, Control{TableZone::ColumnEnd, false, false}}) {
    TableCellPtr cell = controls.HitZone(point, control.zone);
    if (!cell) continue;
    rows = control.rows;
    first = control.first;
    cells.push_back(std::move(cell));
    break;
  }
  if (cells.empty()) cells = GetSelectedCells(table);
  if (cells.empty()) {
    if (TableCellPtr cell = table->CellAtPoint(point)) cells.push_back(std::move(cell));
  }
  if (cells.empty()) return false;

  // Merged cells count with all their lines: with cells in rows 1 to 2 and 2 to 4, the new row
  // goes to row 1 if `first` is set, and otherwise to row 4.
  int begin = rows ? cells[0]->row : cells[0]->column, last = begin;
  for (const TableCellPtr& cell : cells) {
    begin = std::min(begin, rows ? cell->row : cell->column);
    last = std::max(last, rows ? cell->LastRow() : cell->LastColumn());
  }
  const int line = first ? begin : last;
  if (!(rows ? lines().AddRow(*table, line, first) : lines().AddColumn(*table, line, first))) return false;
  NotifyChanged(table);
  return true;
}
