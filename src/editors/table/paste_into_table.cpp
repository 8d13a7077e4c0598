// Pastes a copied table into the cells of another one.

#include <algorithm>

#include "base/scope_exit.h"
#include "editors/manager/edit_manager.h"
#include "editors/table/cells/merge_cells.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"
#include "editors/table/table_editor.h"

// Grows the target until the source fits from the anchor cell on, prepares one cell for each
// source cell, copies its look and contents, enlarges rows whose contents stick out and selects
// what was pasted. The anchor is the cell of the focused text, or the one at the last pointer
// position. All changes to the table run inside one TableChange, which is opened before the first
// row is added and closed by Done().
bool CJXQPDF_TableEditor::PasteTableIntoTable(Handle* copied, Handle* target) {
  Table* const source = AsTableHandle(copied);
  Table* const table = AsTableHandle(target);
  const Handle* const focus = GetFocusHandle();
  if (!source || !table || !focus || !GetManager()) return false;
  if (!focus->IsTextHandle() && (focus != table || table->HasSelection())) return true;
  const TableCellPtr anchor =
      focus->IsTextHandle() ? table->CellOf(*focus) : table->CellAtPoint(GetManager()->GetLastPointerPoint());
  if (!anchor) return false;
  const int first_row = anchor->row, first_column = anchor->column;
  const int rows = first_row + source->GetRowCount(), columns = first_column + source->GetColumnCount();
  // Divides instead of multiplying, so that rows * columns can't overflow.
  if (rows > TableBorderGrid::kMaxUnits / columns) return false;

  const base::ScopedValue command(runs_command_, true);
  TableChange change(*this, table);
  if (!change) return false;
  // An anchor in row 2 and a source of 3 rows need 2 + 3 = 5 rows, so a table of 4 gets one more
  // at its end.
  while (table->GetRowCount() < rows) {
    if (!lines().AddRow(*table, table->GetRowCount() - 1, /*before=*/false)) return false;
  }
  while (table->GetColumnCount() < columns) {
    if (!lines().AddColumn(*table, table->GetColumnCount() - 1, /*before=*/false)) return false;
  }
  Cells sources;
  source->ForEachCell([&](const TableCellPtr& cell) { sources.push_back(cell); });
  TableCellSelection pasted;
  for (const TableCellPtr& from : sources) {
    // Omits cells for which no single cell can be made here.
    const TableCellPtr cell =
        merging().PrepareCellBlock(*table, from->row + first_row, from->column + first_column, from->row_span,
                                   from->column_span, change.GetUndoable());
    if (!cell) continue;
    cell->ClearObjects();  // TableChange removes the former contents from the page
    cell->background = from->background;
    cell->diagonal = from->diagonal;
    cell->diagonal_width = from->diagonal_width;
    cell->diagonal_color = from->diagonal_color;
    cell->alignment = from->alignment;
    cell->padding = from->padding;
    cell->sides = from->sides;
    // Has to follow the assignment of the sides, as it carries them over to the grid.
    table->CopyBordersToGrid(*cell);
    const CJXQ_PointF by = {cell->GetRect().left - from->GetRect().left,
                            cell->GetRect().top - from->GetRect().top};
    for (const HandlePtr& content : CopyContents(*table, *cell, *from)) {
      content->SetPage(table->page);
      MoveHandleBy(*content, by, Undoable::No);
      PutOnPage(content);
    }
    change.Refresh();
    PlaceCellContent(*cell, cell->GetContentRect(), Undoable::No);
    pasted.AddUnique(*cell);
  }
  // Looks cells up by row and column, as the selection stores no pointers to them. A merged cell
  // is resized through its last row.
  for (const SelectedTableCell& place : pasted.GetCells()) {
    const TableCellPtr cell = table->CellAt(place.row, place.column);
    if (!cell || cell->GetContents().empty()) continue;
    // Page coordinates grow upwards: contents that end at 95 in a content area that ends at 100
    // give -5, and the lower edge of the row moves by that.
    const float over = cell->GetContentBounds().bottom - cell->GetContentRect().bottom;
    if (over < -editors::kTolerance)
      lines().ResizeRow(*table, cell->LastRow(), base::Side::Bottom, over, change.GetUndoable());
  }
  table->Reselect(pasted);
  return change.Done();
}
