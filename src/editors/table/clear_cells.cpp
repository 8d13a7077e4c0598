// Clears the content or the format of the selected cells.

#include "editors/table/cells/cell_format.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"
#include "editors/table/table_editor.h"

bool CJXQPDF_TableEditor::ClearTableContent(Table* table, Undoable undoable) {
  const Cells cells = GetSelectedCells(table);
  if (cells.empty()) return false;
  const bool has_caret = GetFocusHandle() != table;
  TableChange change(*this, table, undoable);
  if (!change) return false;
  for (const TableCellPtr& cell : cells) cell->ClearObjects();
  for (const TableCellPtr& cell : cells) lines().ShrinkGrownRow(*table, cell->row, undoable);
  change.Done();
  if (has_caret) NotifyChanged(table);
  return true;
}

// While a text is being edited, only the format of that text is cleared.
bool CJXQPDF_TableEditor::ClearTableFormat(Handle* handle) {
  namespace alignment = editors::cell_alignment;
  namespace bit = pdf::text_format;
  constexpr base::PerSide<float> kPadding = {.left = 4, .bottom = 1, .right = 4, .top = 1};
  constexpr uint32_t kCharacters = bit::kFont | bit::kFontSize | bit::kCharSpace | bit::kLineSpacing |
                                   bit::kHorzScale | bit::kColor | bit::kScript | bit::kBold | bit::kItalic |
                                   bit::kUnderline | bit::kStrikeOut | bit::kHighlight | bit::kExtraAdvance |
                                   bit::kClearSubstitution;
  Table* const table = AsTableHandle(handle);
  if (!table) return false;
  const Handle* const focus = GetFocusHandle();
  const bool is_typing = focus && focus->IsTextHandle();
  TableChange change(*this, table);
  if (!change) return false;
  const Cells cells = is_typing ? Cells() : table->SelectedCells();
  for (const TableCellPtr& cell : cells) {
    format().AlignCellHorizontally(*cell, alignment::kLeft, change.GetUndoable());
    format().AlignCellVertically(*cell, alignment::kMiddle, change.GetUndoable());
  }
  const CJXQPDF_SectionTextFormat plain = {.mask = kCharacters};
  FormatCellText(table, plain);
  for (const TableCellPtr& cell : cells) cell->background = -1;
  if (!cells.empty()) format().SetTableCellPadding(table, kPadding);
  return change.Done();
}
