// Creates, deletes and restores tables.

#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "editors/table/table_undo.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

using base::Side;

// Builds the cells from their rectangles, derives the grid from them, and then takes the same way
// onto the page as a copied table. `corner` is the upper left one.
bool CJXQPDF_TableEditor::InsertTable(CPDFSDK_ViewPage* page, CJXQ_PointF corner, int rows, int columns,
                                      float column_width, float row_height) {
  constexpr float kLeastSize = 1, kBorderWidth = 0.2f;
  constexpr base::PerSide<float> kPadding = {.left = 4, .bottom = 1, .right = 4, .top = 1};
  // Dividing the limit avoids an overflow of rows * columns, and `columns` has been tested by
  // then, so it is not zero. With a limit of 100 and 7 columns, 100 / 7 gives 14 rows at most. The
  // page check comes last, so the host is told only if the sizes are valid.
  if (!page || !page->PageViewGetPDFPage() || !GetManager() || rows < 1 || columns < 1 ||
      rows > TableBorderGrid::kMaxUnits / columns || column_width < kLeastSize || row_height < kLeastSize ||
      !CheckPageIsUpright(page, /*notify=*/true))
    return false;
  const auto table = std::make_shared<Table>(page);
  const TableBorderSide border = {.width = kBorderWidth, .shown = true};
  // Shifts the cells by half a border, 0.1 to the right and down, so that a line centred on their
  // edge does not reach beyond the given corner.
  corner = {corner.x + kBorderWidth / 2, corner.y - kBorderWidth / 2};
  for (int row = 0; row < rows; ++row) {
    Table::Row& cells = table->rows.emplace_back();
    for (int column = 0; column < columns; ++column) {
      const auto cell = std::make_shared<Cell>();
      cell->row = row;
      cell->column = column;
      cell->sides = {border, border, border, border};
      cell->padding = kPadding;
      const float left = corner.x + column_width * static_cast<float>(column);
      // The y axis points up, so rows go down from the corner: at 700 with a height of 20, row 2
      // reaches from 660 to 640.
      const float top = corner.y - row_height * static_cast<float>(row);
      cell->SetRect({left, left + column_width, top - row_height, top});
      cells.push_back(cell);
    }
  }
  if (!table->BuildGrid()) return false;
  // There is nothing to put on the page, but until it is placed the table counts as lying off it.
  table->off_page_contents.emplace();
  if (!PlaceTableOnPage(table, page, Undoable::Yes)) return false;
  NotifyChanged(table.get());
  table->SelectCellsInRect(table->GetObjectRect());
  return true;
}

bool CJXQPDF_TableEditor::PlaceTableOnPage(const HandlePtr& handle, CPDFSDK_ViewPage* page,
                                           Undoable undoable) {
  if (!page || !handle || !GetManager() || !CheckPageIsUpright(page, /*notify=*/true)) return false;
  // The page must be set first, since the table is refused below if it has no PDF page.
  handle->SetPage(page);
  Table* const table = AsTableHandle(handle.get());
  if (!table || !table->GetPDFPage()) return false;
  const editors::NoRefresh no_refresh(*this);
  EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
  // The exchange leaves no value behind, so the contents are placed once and Move treats the table
  // as lying on a page from now on. A table that had no list gives an empty one.
  for (const HandlePtr& content :
       std::exchange(table->off_page_contents, {}).value_or(std::vector<HandlePtr>()))
    PutOnPage(content);
  // Asked for after the contents have got their layers, so the table comes above them.
  table->SetLayer(order.HighestLayer(page) + 1);
  if (!order.AddAndSort(handle)) return false;
  table->RecomputeGeometry();
  table->SetModified(true);
  table->drawing.Show(*table);
  MarkDirty(page, editors::Kind::Path);
  SetPageModified(page, true);
  // Callers that record an item of their own, such as MoveToPage, pass No.
  if (undoable == Undoable::Yes)
    RecordUndo(page, std::make_unique<CJXQPDF_TablePasteRedoUndo>(*this, *table), table->kind);
  return true;
}

void CJXQPDF_TableEditor::PutOnPage(const HandlePtr& content) {
  EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
  if (!content->IsTextHandle()) {
    CJXQPDF_PageObject* const object = content->GetPageObject();
    // A page can draw an image only if its resources name it, so the stream is entered there
    // before the handle is sorted in.
    if (object && object->IsImage() && object->GetSourceStream())
      AddPageResource(*content->GetPDFPage(), *object->GetSourceStream(), "XObject");
    order.InsertAtLayer(content, /*keep_layer=*/false);
    return;
  }
  content->SetLayer(order.HighestLayer(content->page) + 1);
  if (!order.AddAndSort(content)) return;
  // The cast holds because contents that are not text have returned above.
  if (const auto& section = static_cast<CJXQPDF_TextEditHandle&>(*content).section) section->NotifyChanged();
  // Writes the text to the page, since it is not being edited.
  if (IJXQPDF_EditorBase* const editor = GetManager()->GetEditorOf(content.get()))
    editor->DeselectHandle(content.get(), true);
}

bool CJXQPDF_TableEditor::Delete(Handle* handle, bool /*mark*/, Undoable undoable, size_t* index) {
  if (index) *index = 0;
  Table* const table = AsTableHandle(handle);
  if (!table || !GetManager() || !SelectHandle(table, /*notify=*/true)) return false;
  // Keeps the handle alive to the end, since it is still used after the table has been taken off
  // the page.
  const HandlePtr keep = table->shared_from_this();
  // Taken while the table is still shown, for the repaint at the end.
  const CJXQ_FloatRect area = table->GetObjectRect();
  if (!SetTableShown(*table, false)) return false;
  table->selection.Clear();
  if (undoable == Undoable::Yes) {
    RecordUndo(table->page, std::make_unique<CJXQPDF_TableDeleteRedoUndo>(*this, *table), table->kind);
    ReportScriptResult("DeleteTable", true);
  }
  // Also true if the focus is on a content of one of its cells, because TableOf goes from there to
  // the table.
  if (TableOf(GetFocusHandle()) == table) NotifyChanged(nullptr);
  InvalidateArea(table->page, area);
  return true;
}

// One that is there already stays.
bool CJXQPDF_TableEditor::RestoreObject(Handle* handle, size_t /*index*/, bool /*keep_layer*/) {
  Table* const table = AsTableHandle(handle);
  if (!table || !SelectHandle(table, /*notify=*/false)) return false;
  // The result is not tested, so a table that is shown already counts as restored too.
  SetTableShown(*table, true);
  table->SelectCellsInRect(table->GetObjectRect());
  return true;
}
