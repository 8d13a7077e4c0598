// Adds texts, images and drawings to the cells of a table, removes them, and moves them to other cells.

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/table/cells/content_moves.h"
#include "editors/table/table_editor.h"
#include "editors/table/table_undo.h"
#include "editors/text/text_editor.h"
#include "editors/text/text_undo.h"

// Deletes a content or brings it back, without an undo record in the history from here. Returns
// false if the content is already in the wanted state, so a caller can tell whether this call
// changed it.
bool CJXQPDF_TableEditor::SetContentShown(Handle& content, bool shown) const {
  if (!GetManager() || content.Has(editors::handle_flag::kDeleted) != shown) return false;
  IJXQPDF_EditorBase* const editor = GetManager()->GetEditorOf(&content);
  if (auto* const text_editor = dynamic_cast<CJXQPDF_TextEditor*>(editor)) {
    // The undo record of a text deletion does the work: it is run on the spot and dropped at the
    // end of this block.
    CJXQPDF_TextDeleteRedoUndo deletion(*text_editor, content);
    deletion.MarkDone();  // the table repaints
    return shown ? deletion.Undo() : deletion.Redo();
  }
  if (!editor) return false;
  if (!shown) return editor->Delete(&content, /*mark=*/false, Undoable::No);
  const auto* const object = dynamic_cast<const CJXQPDF_ObjectEditHandle*>(&content);
  // An object returns to the index that its handle remembers from its last place, or to 0 if there
  // is none.
  const size_t index = object && object->last_place ? object->last_place->index : 0;
  return editor->RestoreObject(&content, index, /*keep_layer=*/true);
}

void CJXQPDF_TableEditor::DropTextSelection(Handle& text) {
  const CJXQPDF_TextEditHandle* const block = CJXQPDF_TextEditor::AsTextHandle(&text);
  if (block && block->section) block->section->SelectNone();
}

// Sets both directions of the link, the owner of the content and the entry in the cell. The owner
// is a weak pointer, so a content does not keep its table alive.
void CJXQPDF_TableEditor::AddContent(Table& table, Cell& cell, Handle& content) const {
  content.owner = table.weak_from_this();
  cell.AddContent(content);
}

// Deletes or restores a table together with its contents and companions. A table that is already
// in the wanted state is left alone, and the result is false.
bool CJXQPDF_TableEditor::SetTableShown(Table& table, bool shown) {
  if (table.Has(editors::handle_flag::kDeleted) != shown) return false;
  const editors::NoRefresh no_refresh(*this);
  // Contents that were deleted before the table stay deleted.
  const auto show = [&](const std::weak_ptr<Handle>& weak) {
    const auto content = weak.lock();
    // Hiding skips what already bears the mark, showing skips what lacks it. A picture deleted
    // before its table never gets the mark, because SetContentShown refuses to delete it twice,
    // and so it is not restored with the table.
    if (!content || content->Has(editors::handle_flag::kDeletedWithTable) != shown) return;
    if (!SetContentShown(*content, shown)) return;
    // The mark changes only after SetContentShown has succeeded, so that it tells what really went
    // with the table.
    shown ? ClearFlagBits(content->flags, editors::handle_flag::kDeletedWithTable)
          : SetEditDirtyFlags(*content, editors::handle_flag::kDeletedWithTable);
  };
  table.ForEachCell([&](const TableCellPtr& cell) { std::ranges::for_each(cell->contents, show); });
  std::ranges::for_each(table.companions, show);
  table.drawing.SetRemoved(table, !shown);
  table.SetModified(!shown || table.drawing.IsShown());
  shown ? ClearFlagBits(table.flags, editors::handle_flag::kDeleted)
        : SetEditDirtyFlags(table, editors::handle_flag::kDeleted);
  MarkDirty(table.page, editors::Kind::Path);
  return true;
}

// Takes an object out of the cell that holds it and, if `handle` is a table, puts it into the cell
// under its top left corner. A null `handle` only releases the object. The result is also true if
// no cell lies at that point; the object then belongs to no table.
bool CJXQPDF_TableEditor::UpdateTableBinding(Handle* handle, Handle* object) {
  if (!object || !object->IsValid()) return false;
  const bool is_empty_text = object->IsTextHandle() && object->IsEmpty();
  if (Handle* const owner = object->GetOwner()) {
    Table* const source = AsTableHandle(owner);
    if (!source) return false;
    bool was_removed = false;
    // Once one cell has given up the object, the others are not asked any more.
    source->ForEachCell(
        [&](const TableCellPtr& cell) { was_removed = was_removed || cell->RemoveContent(*object); });
    if (was_removed) {
      object->owner.reset();
      // -1 stands for no cell.
      object->cell_row = object->cell_column = -1;
      if (is_empty_text) {
        // An empty text is flagged as deleted when it leaves its cell. PutIntoCell clears the flag
        // if it gets into another one.
        SetEditDirtyFlags(*object, editors::handle_flag::kDeleted);
        NotifyChanged(source);
      }
    }
  }
  // Turned texts are never bound to a cell here, though they can be released from one.
  if ((object->IsTextHandle() && !editors::IsNearZero(object->GetRotation())) || !handle) return true;
  Table* const table = AsTableHandle(handle);
  if (!table) return false;
  const CJXQ_FloatRect rect = editors::RectOfContent(*object);
  const TableCellPtr cell = table->CellAtPoint({rect.left, rect.top});
  if (cell) PutIntoCell(*table, *cell, *object);
  return true;
}

// Clears the deleted flag that an empty text got when it left its last cell. The change is then
// reported for the text itself, for other contents it is reported for the table.
void CJXQPDF_TableEditor::PutIntoCell(Table& table, Cell& cell, Handle& content) {
  const bool is_empty_text = content.IsTextHandle() && content.IsEmpty();
  AddContent(table, cell, content);
  if (is_empty_text) ClearFlagBits(content.flags, editors::handle_flag::kDeleted);
  NotifyChanged(is_empty_text ? &content : &table);
}

std::unique_ptr<IJXQPDF_EditUndoRedo> CJXQPDF_TableEditor::MakeTableBindUndo(Handle& table, Handle& object,
                                                                             bool contained) {
  return std::make_unique<CJXQPDF_TableBindRedoUndo>(*this, table, object, contained);
}
