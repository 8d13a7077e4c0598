/*
 * Stores a background colour in the selected cells within a TableChange, and reads back that of
 * the first one.
 */
#include "editors/table/cells/cell_background.h"

#include "editors/table/table_change.h"

bool CJXQPDF_TableCellBackgroundOperator::SetTableCellBackgroundColor(CJXQPDF_EditHandle* handle, int color) {
  CJXQPDF_TableEditHandle* const table = CJXQPDF_TableEditor::TableOf(handle);
  TableChange change(editor_, table);
  if (!change) return false;
  // Keeps the lower 24 bits: 0x1FF0000 is stored as 0xFF0000. Any negative value becomes -1.
  for (const TableCellPtr& cell : editor_.GetSelectedCells(table))
    cell->background = color < 0 ? -1 : color & 0xFFFFFF;
  return change.Done();
}

// There is no value if the handle is not a table; a table without selected cells gives -1.
std::optional<int> CJXQPDF_TableCellBackgroundOperator::GetSelectionBackgroundColor(
    CJXQPDF_EditHandle* handle) const {
  const CJXQPDF_TableEditHandle* const table = CJXQPDF_TableEditor::AsTableHandle(handle);
  if (!table) return {};
  const auto& selected = table->selection.GetCells();
  return selected.empty() ? -1 : selected.front().background;
}
