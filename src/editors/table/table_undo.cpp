/*
 * Takes snapshots of tables and puts them back, and replays the other effects of table commands on
 * undo and redo. A snapshot copies cells, grid and selection, and shares equal rows and an equal
 * grid with a similar snapshot. The two directions of an item run through one function. The
 * refresh item comes last in a step: it puts texts back on the page, sets the focus and repaints.
 * Contents are held weakly, and those that no longer exist are skipped.
 */
#include "editors/table/table_undo.h"

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_view.h"

namespace editors {
namespace {

// Compares owners instead of locked pointers, so two references to one object are still the same
// after it has expired.
bool IsSameHandle(const std::weak_ptr<CJXQPDF_EditHandle>& a, const std::weak_ptr<CJXQPDF_EditHandle>& b) {
  return !a.owner_before(b) && !b.owner_before(a);
}

// Contents are compared in order. A field left out here could be lost, as a row that differs only
// in it would be taken from the older snapshot.
bool IsSameCell(const CJXQPDF_TableDataCell& a, const CJXQPDF_TableDataCell& b) {
  const auto look = [](const CJXQPDF_TableDataCell& cell) {
    return std::tie(cell.row, cell.column, cell.row_span, cell.column_span, cell.background, cell.diagonal,
                    cell.diagonal_width, cell.diagonal_color, cell.alignment, cell.GetRect());
  };
  return look(a) == look(b) && a.sides == b.sides && a.padding == b.padding &&
         std::ranges::equal(a.contents, b.contents, IsSameHandle);
}

}  // namespace

TableState TableState::Of(const CJXQPDF_TableEditHandle& table, const TableState* similar) {
  TableState state;
  state.selection = table.selection;
  state.shows_originals = !table.drawing.IsShown();
  for (size_t i = 0; i < table.rows.size(); ++i) {
    Row row;
    for (const TableCellPtr& cell : table.rows[i]) row.push_back(*cell);
    // Rows are matched by index. If a row is inserted at index 1, the old row 1 is now compared
    // with the old row 2, so rows that have only moved are stored anew.
    const bool is_similar =
        similar && i < similar->rows.size() && std::ranges::equal(row, *similar->rows[i], IsSameCell);
    state.rows.push_back(is_similar ? similar->rows[i] : std::make_shared<const Row>(std::move(row)));
  }
  const bool has_same_grid = similar && similar->grid && *similar->grid == table.grid;
  state.grid = has_same_grid ? similar->grid : std::make_shared<const TableBorderGrid>(table.grid);
  return state;
}

// Needs a state made by `Of`, since a default one has no grid to copy. The cells are made anew, so
// later edits of the table cannot reach the snapshot, and cell pointers taken before the call no
// longer belong to the table.
void TableState::Restore(CJXQPDF_TableEditHandle& table) const {
  table.rows.clear();
  for (const auto& row : rows) {
    CJXQPDF_TableEditHandle::Row& cells = table.rows.emplace_back();
    for (const CJXQPDF_TableDataCell& cell : *row)
      cells.push_back(std::make_shared<CJXQPDF_TableDataCell>(cell));
  }
  table.grid = *grid;
  table.selection = selection;
  table.RecomputeGeometry();
  // A state from before the first change brings back the table's own rulings and also clears the
  // modified flag.
  if (shows_originals) {
    table.drawing.ShowOriginals(table);
  } else {
    table.drawing.Show(table);
    table.drawing.Update(table);
  }
  table.SetModified(!shows_originals);
}

}  // namespace editors

// Undo hides what the change has added and shows what it has removed. Redo swaps the two lists.
void CJXQPDF_TableChangeRedoUndo::RestoreBefore(CJXQPDF_EditHandle& table) {
  Apply(table, states_.before, states_.added, states_.removed, /*is_undone=*/true);
}

void CJXQPDF_TableChangeRedoUndo::ApplyAfter(CJXQPDF_EditHandle& table) {
  Apply(table, states_.after, states_.removed, states_.added, /*is_undone=*/false);
}

void CJXQPDF_TableChangeRedoUndo::Apply(CJXQPDF_EditHandle& handle, const editors::TableState& state,
                                        const Contents& gone, const Contents& back, bool is_undone) const {
  auto& table = static_cast<CJXQPDF_TableEditHandle&>(handle);
  TableUndoItem::Apply(handle, [&] {
    const editors::NoRefresh no_refresh(editor());
    // Contents are hidden while the table still has its present cells. Others are shown only after
    // `Restore`, when the cells of the wanted state exist.
    for (const auto& content : gone) {
      if (const auto present = content.lock()) editor().SetContentShown(*present, false);
    }
    state.Restore(table);
    for (const auto& content : back) {
      if (const auto present = content.lock()) editor().SetContentShown(*present, true);
    }
    // The stored value is set, not a difference added, so repeated undo and redo cannot let it
    // drift.
    table.room_below.growth = is_undone ? states_.growth_before : states_.growth_after;
    if (!states_.pushes.empty())
      table.room_below.Repeat(editor().GetNeighbours(table), states_.pushes, /*back=*/is_undone);
    editor().MarkDirty(table.page, editors::Kind::Path);
  });
}

// Texts go back to the page, which may draw them a little differently than their editor, except for the one
// that is in use. Those that went there before the grounds of their cells had changed may lie below these.
static void PutTextsDownAnew(const CJXQPDF_TableEditHandle& table, const CJXQPDF_EditManager& manager,
                             const CJXQPDF_EditHandle* in_use) {
  table.ForEachCell([&](const TableCellPtr& cell) {
    for (const auto& content : cell->GetContents()) {
      const auto* const section = editors::SectionOf(*content);
      const bool is_open = !content->Has(editors::handle_flag::kWrittenBack);
      // An open text is skipped only if it is the one in use, a written one if it was not
      // modified. If `in_use` is null, no open text is spared.
      if (!section || (is_open ? content.get() == in_use : !section->IsModified())) continue;
      IJXQPDF_EditorBase* const text_editor = manager.GetEditorOf(content.get());
      if (text_editor && text_editor->SelectHandle(content.get(), /*notify=*/false))
        text_editor->DeselectHandle(content.get(), /*flag=*/true);
    }
  });
}

void CJXQPDF_TableRefreshRedoUndo::Show(CJXQPDF_EditHandle& table) const {
  const auto text = text_.lock();
  // The text may have been removed or have left the table since the item was created. The table
  // gets the focus instead.
  const bool has_text = text && text->GetOwner() == &table && !text->IsRemoved();
  // A step of undo may hold such an item for each of a thousand cells. It repaints only with its last one.
  const bool is_last_of_step = editor().GetEnvironment().GetSystemHandler().IsRepaintEnabled();
  {
    const editors::EditScope scope(*editor().GetManager());
    {
      const editors::NoRefresh no_refresh(editor());
      if (is_last_of_step) {
        PutTextsDownAnew(static_cast<CJXQPDF_TableEditHandle&>(table), *editor().GetManager(),
                         has_text ? text.get() : nullptr);
      }
      const bool keeps_focus = editors::KeepsFocus(table.page);
      if (!keeps_focus) editor().DeselectHandle(&table, true);
      editor().NotifyChanged(!keeps_focus ? nullptr : has_text ? text.get() : &table);
      IJXQPDF_EditorBase* const text_editor = editor().GetManager()->GetEditorOf(text.get());
      if (keeps_focus && has_text && text_editor) text_editor->SetEditing(text.get(), true);
    }
    editor().GetEnvironment().GetHost().HostShowRect(table.page->PageViewGetPageIndex(), shown_);
    editor().InvalidateArea(table.page, changed_);
  }
  editors::NotifyHostPageChanged(table.page);
}

void CJXQPDF_TableSelectRedoUndo::Select(CJXQPDF_EditHandle& handle,
                                         const TableCellSelection& selection) const {
  if (!editors::KeepsFocus(handle.page)) return;
  auto& table = static_cast<CJXQPDF_TableEditHandle&>(handle);
  editor().NotifyChanged(&table);
  table.Reselect(selection);
  editor().InvalidateArea(table.page, table.GetObjectRect());
}

// Row and column are copied because the item must find the cell even when the object no longer
// names it. Create the item while the object's own fields hold that place.
CJXQPDF_TableBindRedoUndo::CJXQPDF_TableBindRedoUndo(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& table,
                                                     CJXQPDF_EditHandle& object, bool bound)
    : TableUndoItem(editor, table),
      object_(object.weak_from_this()),
      row_(object.cell_row),
      column_(object.cell_column),
      bound_(bound) {}

void CJXQPDF_TableBindRedoUndo::Bind(CJXQPDF_EditHandle& handle, bool bind) const {
  const auto object = object_.lock();
  if (!object) return;
  // A text may stand beside its cell, if that is narrower than its paddings.
  auto& table = static_cast<CJXQPDF_TableEditHandle&>(handle);
  // There are three cases. For unbinding, and for a known cell, `UpdateTableBinding` gets no
  // table; the known cell then takes the object through `PutIntoCell`. Only a binding without a
  // cell passes the table itself.
  const TableCellPtr cell = bind ? table.CellAt(row_, column_) : nullptr;
  CJXQPDF_EditHandle* const focus = editor().GetFocusHandle();
  if (!editor().UpdateTableBinding(bind && !cell ? &table : nullptr, object.get())) return;
  if (cell) editor().PutIntoCell(table, *cell, *object);
  if (focus == object.get()) editor().NotifyChanged(focus);
}

void CJXQPDF_TableDeleteRedoUndo::Show(CJXQPDF_EditHandle& handle, bool shown) const {
  auto& table = static_cast<CJXQPDF_TableEditHandle&>(handle);
  Apply(handle, [&] { editor().SetTableShown(table, shown); });
  // As part of a group, the item leaves the focus and the notice to the host alone. On its own, a
  // deletion also drops the focus, which must not stay on a hidden table.
  if (IsGrouped()) return;
  if (!shown) editor().NotifyChanged(nullptr);
  editors::NotifyHostPageChanged(table.page);
}
