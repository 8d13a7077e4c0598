// Copies tables for the clipboard and for other pages.

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "editors/undo/selection_undo.h"
#include "pdf/sdk/page_view.h"

// Each content is copied by the editor in charge of it. One without an editor, or of which no copy
// comes out, is left out, so the result can be shorter than the contents of `source`.
std::vector<IJXQPDF_EditorBase::HandlePtr> CJXQPDF_TableEditor::CopyContents(Table& table, Cell& cell,
                                                                             const Cell& source) {
  std::vector<HandlePtr> copies;
  for (const HandlePtr& content : source.GetContents()) {
    IJXQPDF_EditorBase* const editor = GetManager()->GetEditorOf(content.get());
    if (!editor) continue;
    const auto* const text = dynamic_cast<const CJXQPDF_TextEditHandle*>(content.get());
    // Read before the calls below touch the text. A text on a page counts as at rest if it has no
    // section, or if its section has been written back. One with a section and no such flag is
    // still being edited, and is not deselected afterwards.
    const bool was_at_rest =
        text && content->GetPDFPage() && (!text->section || content->Has(editors::handle_flag::kWrittenBack));
    if (text) DropTextSelection(*content);
    HandlePtr copy = editor->CreateEditHandle(content.get());
    if (was_at_rest) editor->DeselectHandle(content.get(), true);
    // Tested only now, so that the source text is at rest again even if the copy failed.
    if (!copy) continue;
    AddContent(table, cell, *copy);
    copies.push_back(std::move(copy));
  }
  return copies;
}

std::shared_ptr<CJXQPDF_TableEditHandle> CJXQPDF_TableEditor::CopyTable(Table& source, bool selected_only) {
  TableCellSelection::Bounds bounds = {.row_count = source.GetRowCount(),
                                       .column_count = source.GetColumnCount()};
  if (selected_only) {
    if (!source.IsSelectionRectangular()) return nullptr;
    bounds = source.SelectionBounds();
  }
  const editors::NoRefresh no_refresh(*this);
  const auto copy = std::make_shared<Table>(source.page);
  // Takes `count` elements from `first` on, without a check of the range.
  const auto part_of = [](const auto& list, int first, int count) {
    return std::remove_cvref_t<decltype(list)>(list.begin() + first, list.begin() + first + count);
  };
  // There is one more edge than there are columns or rows. For two columns from column 1 on, edges
  // 1, 2 and 3 are taken.
  copy->grid.xs = part_of(source.grid.xs, bounds.first_column, bounds.column_count + 1);
  copy->grid.ys = part_of(source.grid.ys, bounds.first_row, bounds.row_count + 1);
  for (const TableBorderGrid::Row& row : part_of(source.grid.rows, bounds.first_row, bounds.row_count))
    copy->grid.rows.push_back(part_of(row, bounds.first_column, bounds.column_count));

  // Having a value here, even an empty list, marks the table as not placed yet. Move and
  // PlaceTableOnPage depend on that.
  std::vector<HandlePtr>& contents = copy->off_page_contents.emplace();
  Cells cells;
  source.ForEachCell([&](const TableCellPtr& cell) { cells.push_back(cell); });
  if (selected_only) cells = source.SelectedCells();
  for (const TableCellPtr& cell : cells) {
    // The copied cell still refers to the contents of the source, so these must be cleared before
    // CopyContents adds the new ones.
    const auto copied = std::make_shared<Cell>(*cell);
    copied->ClearObjects();
    // Places count from the corner of the copied part: with bounds from row 2 and column 1, the
    // cell at row 3, column 2 gets row 1, column 1.
    copied->SetPosition(cell->row - bounds.first_row, cell->column - bounds.first_column);
    copy->AddCell(copied);
    std::vector<HandlePtr> of_cell = CopyContents(*copy, *copied, *cell);
    std::ranges::move(of_cell, std::back_inserter(contents));
  }
  copy->drawing.CopyLook(source.drawing);
  copy->RecomputeGeometry();
  return copy;
}

IJXQPDF_EditorBase::HandlePtr CJXQPDF_TableEditor::CreateEditHandle(Handle* handle) {
  Table* const table = AsTableHandle(handle);
  if (!table || !GetManager()) return nullptr;
  // With the active flag set, the whole table is copied even if cells are selected.
  return CopyTable(*table, table->HasSelection() && !table->Has(editors::handle_flag::kActive));
}

// The undo item removes the table from its own page.
IJXQPDF_EditorBase::HandlePtr CJXQPDF_TableEditor::MoveToPage(Handle* handle, const CJXQ_FloatRect& target,
                                                              CPDFSDK_ViewPage* page) {
  Table* const table = AsTableHandle(handle);
  if (!table || !GetManager() || !CheckPageIsUpright(page, /*notify=*/table == GetFocusHandle()))
    return nullptr;
  // Not null, since CopyTable refuses only a selection.
  const std::shared_ptr<Table> copy = CopyTable(*table, /*selected_only=*/false);
  copy->SetPage(page);
  // Must come before PlaceTableOnPage: as long as the contents are off the page, Move only shifts
  // the copy and records no change.
  Move(copy.get(), target, /*bind_to_table=*/false, Undoable::No);
  if (!PlaceTableOnPage(copy, page, Undoable::No)) return nullptr;
  SetPageModified(table->page, true);
  MarkDirty(table->page, table->kind);
  // This one item stands for the whole move, which is why the steps above are not undoable.
  RecordUndo(page, std::make_unique<CJXQPDF_MoveObjCrossPageRedoUndo>(*this, *table, *copy), copy->kind);
  copy->selection.Clear();
  return copy;
}
