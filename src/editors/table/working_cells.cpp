// Finds the cells that commands apply to, and answers queries of the application about them.

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/table/cells/border_commands.h"
#include "editors/table/cells/cell_background.h"
#include "editors/table/cells/cell_format.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_command.h"
#include "editors/text/text_editor.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace {

// Stores a value if there is one.
template <class Value>
bool Take(const std::optional<Value>& answer, Value& value) {
  // Leaves `value` as it was when there is no answer, so a caller's default survives a failed
  // query.
  if (answer) value = *answer;
  return answer.has_value();
}

}  // namespace

// Works from the focus rather than from `handle`, which only names the table that must hold the
// focus; for another table, or with no table in focus, the list is empty. Every command that goes
// through here therefore acts on the focused table.
CJXQPDF_TableEditor::Cells CJXQPDF_TableEditor::GetSelectedCells(Handle* handle) const {
  Handle* const focus = GetFocusHandle();
  Table* const table = TableOf(focus);
  if (!table || table != TableOf(handle)) return {};
  // With the focus in the text of a cell, that cell alone counts, whatever the table has selected.
  if (focus->IsTextHandle()) {
    const TableCellPtr cell = table->CellOf(*focus);
    return cell ? Cells{cell} : Cells{};
  }
  if (focus != table) return {};
  Cells cells = table->SelectedCells();
  // With no cell selected, the cell last pointed at stands in. The page is compared first, because
  // the point means something only on the page where the pointer was.
  if (cells.empty() && GetManager()->GetLastPointerPage() == table->page) {
    if (TableCellPtr cell = table->CellAtPoint(GetManager()->GetLastPointerPoint()))
      cells.push_back(std::move(cell));
  }
  return cells;
}

TableSelectionState CJXQPDF_TableEditor::GetSelectionState(const Table& table) const {
  const Handle* const focus = GetFocusHandle();
  // The cast is needed because the parameter is a non-const handle; the callee only uses it to
  // compare tables.
  const Cells cells = GetSelectedCells(const_cast<Table*>(&table));
  const auto lines = table.selection.CollectRowsAndColumns();
  const auto is_merged = [](const TableCellPtr& cell) { return cell->row_span > 1 || cell->column_span > 1; };
  // Two sources are mixed here. The counts come from the table's own selection, while
  // `rectangular` and `all_splittable` use the working cells, which may include a cell that is
  // merely pointed at. With nothing selected and the pointer over a merged cell, `selection_size`
  // is 0 and `all_splittable` is true.
  TableSelectionState state = {
      .edit_mode = static_cast<int>(GetManager()->GetBand()) - 1,
      .selected_row_count = static_cast<int>(lines.rows.size()),
      .selected_column_count = static_cast<int>(lines.columns.size()),
      .selection_size = static_cast<int>(table.selection.GetCells().size()),
      .rectangular = cells.size() > 1 && table.IsSelectionRectangular(),
      .all_splittable = !cells.empty() && std::ranges::all_of(cells, is_merged),
  };
  state.whole_table = state.selection_size == table.CellCount();
  if (focus && focus->IsTextHandle()) {
    // Overrides the mode taken from the band above, since the focus is in text.
    state.edit_mode = 1;
    state.focus_row = focus->cell_row;
    state.focus_column = focus->cell_column;
    if (const TableCellPtr cell = table.CellOf(*focus)) state.focus_border_mask = cell->GetBorderMask();
  } else if (focus == &table && cells.empty()) {
    state.no_cell_at_point = !table.CellAtPoint(GetManager()->GetLastPointerPoint());
  }
  return state;
}

// Text in focus answers for itself. Otherwise the first non-empty text in the working cells
// answers for all of them, and the default style of the document serves when these cells hold no
// text.
std::optional<CJXQPDF_SectionTextFormat> CJXQPDF_TableEditor::GetSelectionTextStyle(Table& table) {
  Handle* const focus = GetFocusHandle();
  if (!GetTextEditor() || !focus || TableOf(focus) != &table) return {};
  TextProperties properties;
  // Sets every bit, so that the text editor is asked for all properties.
  properties.mask = ~0u;
  if (focus->IsTextHandle()) {
    if (!GetTextEditor(focus)->QueryProperties(focus, properties)) return {};
    return properties.format;
  }
  const Cells cells = GetSelectedCells(&table);
  for (const TableCellPtr& cell : cells) {
    for (const auto& content : cell->GetContents()) {
      if (!content->IsTextHandle() || content->IsEmpty()) continue;
      // The text is selected only for the length of the query, so refreshing is held back until
      // the selection has been undone again.
      const editors::NoRefresh no_refresh(*this);
      CJXQPDF_TextEditor* const text_editor = GetTextEditor(content.get());
      text_editor->SelectHandle(content.get(), false);
      text_editor->SetCaretVisible(content.get(), false);
      text_editor->SelectAll(content.get());
      const bool has_answer = text_editor->QueryProperties(content.get(), properties);
      DropTextSelection(*content);
      text_editor->DeselectHandle(content.get(), false);
      if (has_answer) return properties.format;
      // A text that gives no answer ends the search too; later cells are not tried.
      return {};
    }
  }
  if (cells.empty()) return {};
  return table.page->GetSDKDocument().GetTextStyleFor();  // as text would be typed there
}

// A handle that is not a table can only be asked for the selection state, which then describes the
// table around the focus.
bool CJXQPDF_TableEditor::QueryProperties(Handle* handle, editors::EditProperties& wanted) {
  namespace command = editors::table_command;
  auto* const properties = dynamic_cast<TableProperties*>(&wanted);
  if (!properties) return false;
  const bool asks_for_state = (properties->mask & command::kSelectionState) != 0;
  Table* const table = AsTableHandle(handle);
  if (!table) {
    const Table* const around_focus = TableOf(GetFocusHandle());
    if (!around_focus || !asks_for_state) return false;
    properties->selection_state = GetSelectionState(*around_focus);
    return true;
  }
  // Returns the result of the last query.
  bool answered = false;
  // Runs a question only if its bit is set, and overwrites `answered` each time. If the state and
  // the row height are asked for and no row height is found, the state is filled in but the result
  // is false.
  const auto ask = [&](uint32_t bit, auto question) {
    if (properties->mask & bit) answered = question();
  };
  if (asks_for_state) {
    properties->selection_state = GetSelectionState(*table);
    answered = true;
  }
  ask(command::kTextStyle, [&] { return Take(GetSelectionTextStyle(*table), properties->text_format); });
  ask(command::kRowHeight, [&] { return Take(lines().GetSelectedRowHeight(table), properties->row_height); });
  ask(command::kColumnWidth,
      [&] { return Take(lines().GetSelectedColumnWidth(table), properties->column_width); });
  ask(command::kAlignment,
      [&] { return Take(format().GetSelectionAlignment(table), properties->alignment); });
  ask(command::kBackground,
      [&] { return Take(background().GetSelectionBackgroundColor(table), properties->background); });
  ask(command::kPadding, [&] { return Take(format().GetSelectionPadding(table), properties->padding); });
  ask(command::kBorders,
      [&] { return Take(borders().GetSelectionBorderMask(*table), properties->border_kind); });
  return answered;
}
