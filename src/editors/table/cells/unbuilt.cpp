// Refuses what is not built yet. Each function goes to its own file from here.

#include "editors/table/cells/border_commands.h"
#include "editors/table/cells/cell_background.h"
#include "editors/table/cells/cell_format.h"
#include "editors/table/cells/merge_cells.h"
#include "editors/text/text_command.h"
#include "editors/text/text_editor.h"

bool CJXQPDF_TableCellBackgroundOperator::SetTableCellBackgroundColor(CJXQPDF_EditHandle*, int) {
  return false;
}
std::optional<int> CJXQPDF_TableCellBackgroundOperator::GetSelectionBackgroundColor(
    CJXQPDF_EditHandle*) const {
  return {};
}

bool CJXQPDF_TableBorderOperator::SetBorders(CJXQPDF_TableEditHandle*, int) { return false; }
std::optional<int> CJXQPDF_TableBorderOperator::GetSelectionBorderMask(const CJXQPDF_TableEditHandle&) const {
  return {};
}

bool CJXQPDF_TableCellFormatOperator::SetTableCellAlignment(CJXQPDF_TableEditHandle*, int) { return false; }
std::optional<int> CJXQPDF_TableCellFormatOperator::GetSelectionAlignment(CJXQPDF_EditHandle*) const {
  return {};
}
bool CJXQPDF_TableCellFormatOperator::SetTableCellPadding(CJXQPDF_TableEditHandle*, const Padding&) {
  return false;
}
std::optional<CJXQPDF_TableCellFormatOperator::Padding> CJXQPDF_TableCellFormatOperator::GetSelectionPadding(
    CJXQPDF_EditHandle*) const {
  return {};
}

bool CJXQPDF_TableCellMergeOperator::MergeCell(CJXQPDF_TableEditHandle*, bool) { return false; }
bool CJXQPDF_TableCellMergeOperator::SplitCell(CJXQPDF_TableEditHandle*, bool) { return false; }

bool CJXQPDF_TableEditor::ApplyTextCommandToCellText(Handle& text, const CJXQPDF_SectionTextFormat& format,
                                                     bool /*many*/) {
  CJXQPDF_TextEditor* const editor = GetTextEditor();
  return editor && editor->ExecuteCommand(&text, TextCommand(format), text.page);
}
