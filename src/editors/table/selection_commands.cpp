// Selects cells, and formats the text in them.

#include <algorithm>
#include <set>

#include "editors/manager/edit_manager.h"
#include "editors/table/table_change.h"
#include "editors/table/table_controls.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_editor.h"
#include "editors/text/text_undo.h"
#include "editors/undo/selection_undo.h"

using editors::TableSelect;
using editors::TableZone;

// Changes which cells of a table are selected, and formats the text in them. SelectCells derives
// the new selection from the present one and records an undo step if they differ, while the
// pointer methods further down pass their request to the table and record none themselves.
// FormatCellText acts on the text being edited if a text has the focus, otherwise on the selected
// cells, within one TableChange. Without a table, the methods return false.
bool CJXQPDF_TableEditor::SelectCells(Handle* handle, TableSelect select) {
  Table* const table = AsTableHandle(handle);
  Handle* const focus = GetFocusHandle();
  if (!table || !focus) return false;
  const TableCellSelection before = table->selection;
  // Fetched before the switch, as select_lines clears the selection and then still depends on
  // which cells were in it.
  const Cells cells = GetSelectedCells(table);
  const auto lines = before.CollectRowsAndColumns();
  const auto full_lines = before.CollectFullRowsAndColumns(table->GetRowCount(), table->GetColumnCount());
  // Widens the selection to whole rows or columns. Merged cells count with all they span: a cell
  // in row 2 with a row_span of 2 selects rows 2 and 3.
  const auto select_lines = [&](bool rows) {
    std::set<int> wanted;
    for (const TableCellPtr& cell : cells) {
      const int first = rows ? cell->row : cell->column, span = rows ? cell->row_span : cell->column_span;
      for (int i = 0; i < span; ++i) wanted.insert(first + i);
    }
    // If exactly these lines are selected completely already, the selection stays untouched, and
    // so no undo step arises.
    if (wanted == (rows ? full_lines.rows : full_lines.columns)) return;
    table->selection.Clear();
    // Clearing at each line would leave only the last one selected.
    for (const int line : wanted) table->SelectRowOrColumn(line, rows, /*clear_first=*/false);
  };
  switch (select) {
    case TableSelect::None:
      table->selection.Clear();
      break;
    case TableSelect::All:
      if (std::ssize(lines.rows) != table->GetRowCount() ||
          std::ssize(lines.columns) != table->GetColumnCount())
        table->SelectCellsInRect(table->GetObjectRect());
      break;
    case TableSelect::EditedCell:
      // Without a focused text there is no edited cell, and the selection stays as it is.
      if (!focus->IsTextHandle()) break;
      table->selection.Clear();
      table->SelectCellAt(focus->cell_row, focus->cell_column);
      break;
    case TableSelect::Rows:
      select_lines(true);
      break;
    case TableSelect::Columns:
      select_lines(false);
      break;
  }
  // The comparison includes the order of the cells, so the same cells in another order count as a
  // change.
  if (table->selection != before) {
    // Focus and selection are recorded as one group, so that one undo step restores both.
    BeginUndoGroup();
    RecordUndo(table->page,
               std::make_unique<CJXQPDF_EditFocusChangeRedoUndo>(*this, focus, table, CJXQ_FloatRect{}),
               table->kind);
    RecordUndo(table->page, std::make_unique<CJXQPDF_TableSelectRedoUndo>(*this, *table, before),
               table->kind);
    EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/false);
  }
  NotifyChanged(table);
  InvalidateArea(table->page, table->GetObjectRect());
  return true;
}

bool CJXQPDF_TableEditor::FormatCellText(Handle* handle, CJXQPDF_SectionTextFormat format) {
  namespace bit = pdf::text_format;
  Handle* const focus = GetFocusHandle();
  Table* const table = TableOf(focus);
  if (!GetTextEditor() || !table || TableOf(handle) != table) return false;
  format.mask &= ~bit::kAlignment;  // the alignment is a property of the cell
  if (focus->IsTextHandle()) {
    TableChange change(*this, table);
    if (!change) return false;
    ApplyTextCommandToCellText(*focus, format, /*many=*/false);
    change.Done();
    return false;  // as applications expect it for the text that is being typed
  }
  constexpr uint32_t kCharacterStyle = bit::kFont | bit::kFontSize | bit::kColor | bit::kScript | bit::kBold |
                                       bit::kItalic | bit::kUnderline | bit::kStrikeOut | bit::kHighlight |
                                       bit::kCharSpace | bit::kLineSpacing | bit::kHorzScale |
                                       bit::kExtraAdvance;
  const Cells cells = GetSelectedCells(table);
  // A format that sets only the alignment ends here, because its bit was removed from the mask
  // above.
  if (focus != table || !(format.mask & kCharacterStyle) || cells.empty()) return false;
  TableChange change(*this, table);
  if (!change) return false;
  bool succeeded = true;
  for (const TableCellPtr& cell : cells) {
    for (const auto& content : cell->GetContents()) {
      if (!content->IsTextHandle() || content->IsEmpty()) continue;
      CJXQPDF_TextEditor* const text_editor = GetTextEditor(content.get());
      // Each text is selected as a whole for the command, with its caret hidden, and released
      // afterwards, so that no selection remains inside the cells.
      text_editor->SelectHandle(content.get(), false);
      text_editor->SetCaretVisible(content.get(), false);
      text_editor->SelectAll(content.get());
      // The call stands before &&, so that the remaining texts are formatted even after one has
      // failed.
      succeeded = ApplyTextCommandToCellText(*content, format, /*many=*/true) && succeeded;
      DropTextSelection(*content);
      text_editor->DeselectHandle(content.get(), true);
    }
  }
  // Done() comes first, so that the change is closed even if a text has failed.
  return change.Done() && succeeded;
}

// ---- With the pointer ----

bool CJXQPDF_TableEditor::SelectTableZone(Handle* handle, TableZone zone, int index, bool extend) {
  Table* const table = AsTableHandle(handle);
  if (!table) return false;
  const bool is_row = zone == TableZone::RowSelector || zone == TableZone::RowHeader ||
                      zone == TableZone::RowStart || zone == TableZone::RowEnd;
  const bool is_lying = editors::TableControls::IsLying(*table);
  // In a lying table, rows and columns swap roles: a row zone gives true != true, which is false,
  // and selects a column.
  table->SelectRowOrColumn(index, is_row != is_lying, /*clear_first=*/!extend);
  return true;
}

bool CJXQPDF_TableEditor::SelectTableCells(Handle* handle, const CJXQ_FloatRect& band) {
  Table* const table = AsTableHandle(handle);
  if (table) table->SelectCellsInRect(band);
  return table;
}

bool CJXQPDF_TableEditor::SelectTableCell(Handle* handle, CellPlace cell) {
  Table* const table = AsTableHandle(handle);
  return table && table->SelectCellAt(cell.row, cell.column);
}

// Returns false if nothing was selected, so callers can tell whether the call had an effect.
bool CJXQPDF_TableEditor::ResetTableSelection(Handle* handle) {
  Table* const table = AsTableHandle(handle);
  if (!table || !table->HasSelection()) return false;
  table->Reset();
  return true;
}

bool CJXQPDF_TableEditor::HasTableSelectionAt(Handle* handle, CJXQ_PointF point) {
  const Table* const table = AsTableHandle(handle);
  return table && table->SelectionContainsPoint(point);
}

// Only reports whether cells are selected; it changes nothing.
bool CJXQPDF_TableEditor::FinishTableSelection(Handle* handle) {
  const Table* const table = AsTableHandle(handle);
  return table && table->HasSelection();
}
