/*
 * Finds the tables among a page's edit handles and either describes their cells or runs a table
 * command on one of them. Both ways open the page in the host and then in the edit manager, within
 * an edit scope, before they ask for handles. A table's index is its place among the table
 * handles, removed ones included, so an index from one function fits the other while the handles
 * stay the same.
 */
#include "host/session/table_edits.h"

#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_editor.h"
#include "host/session/scripted_host.h"

namespace host {
namespace {

using Table = CJXQPDF_TableEditHandle;

std::vector<std::shared_ptr<CJXQPDF_EditHandle>> TablesOf(CJXQPDF_EditManager& manager,
                                                          CPDFSDK_ViewPage& page) {
  std::vector<std::shared_ptr<CJXQPDF_EditHandle>> tables;
  for (const auto& handle : manager.GetRegistry().GetPageHandles(&page)) {
    // Removed tables are kept, so that the indexes of those after them do not shift.
    if (handle->IsTableHandle()) tables.push_back(handle);
  }
  return tables;
}

CJXQPDF_TableEditor* TableEditorOf(const CJXQPDF_EditManager& manager) {
  return dynamic_cast<CJXQPDF_TableEditor*>(manager.GetEditorByKind(editors::Kind::Table));
}

std::u16string TextOf(const CJXQPDF_TableEditor& editor, const CJXQPDF_TableDataCell& cell) {
  std::u16string text;
  for (const auto& content : cell.GetContents()) {
    std::vector<CJXQPVT_Word> words;
    std::u16string part;
    if (!content->IsTextHandle() || !editor.GetTextEditor()->GetText(content.get(), words, part)) continue;
    editor.GetTextEditor()->DeselectHandle(content.get(), /*flag=*/true);
    // The break depends on the text so far, so an empty first part leaves no empty line: "", "a"
    // and "b" give "a" and "b" on two lines.
    text += (text.empty() ? u"" : u"\n") + part;
  }
  return text;
}

}  // namespace

std::vector<std::vector<TableCellDescription>> DescribeTables(ScriptedHost& host, int page) {
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  CPDFSDK_ViewPage& view = host.OpenPage(page);
  const editors::EditScope scope(manager);
  manager.OpenPage(view);
  std::vector<std::vector<TableCellDescription>> tables;
  const CJXQPDF_TableEditor* const editor = TableEditorOf(manager);
  for (const auto& handle : TablesOf(manager, view)) {
    // Added before the check, so a removed table still has its place in the result.
    std::vector<TableCellDescription>& cells = tables.emplace_back();
    if (handle->IsRemoved() || !editor) continue;
    static_cast<const Table&>(*handle).ForEachCell([&](const TableCellPtr& cell) {
      cells.push_back({cell->row + 1, cell->column + 1, cell->row_span, cell->column_span, cell->GetRect(),
                       TextOf(*editor, *cell)});
    });
  }
  return tables;
}

std::optional<bool> EditTable(ScriptedHost& host, int page, int table,
                              const std::optional<std::array<int, 4>>& cells,
                              const TableCommandRecord& command) {
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  CPDFSDK_ViewPage& view = host.OpenPage(page);
  const editors::EditScope scope(manager);
  manager.OpenPage(view);
  CJXQPDF_TableEditor* const editor = TableEditorOf(manager);
  if (!editor || !manager.MayModify()) return false;
  // A new table has no target, so this comes before the index is checked, and `cells` play no
  // part.
  if (command.mask == editors::table_command::kInsertTable)
    return editor->ExecuteCommand(nullptr, command, &view);

  const auto tables = TablesOf(manager, view);
  if (table < 0 || table >= std::ssize(tables)) return {};
  Table& target = static_cast<Table&>(*tables[table]);
  if (target.IsRemoved()) return {};
  manager.SetFocusHandle(&target);
  if (cells) {
    const auto& [row, column, last_row, last_column] = *cells;
    target.selection.Clear();
    // Takes the cells that touch the range, also those that merely reach into it: {2, 1, 3, 2}
    // stands for rows 1 to 2 and columns 0 to 1 when counted from 0, so a cell over rows 0 and 1
    // is selected too.
    target.ForEachCell([&](const TableCellPtr& cell) {
      if (cell->row < last_row && cell->LastRow() >= row - 1 && cell->column < last_column &&
          cell->LastColumn() >= column - 1)
        target.SelectCell(cell);
    });
  }
  return editor->ExecuteCommand(&target, command, &view);
}

}  // namespace host
