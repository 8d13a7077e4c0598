/*
 * Brackets a change of a table: construction takes a snapshot and holds back refreshing, Done
 * brings the page in line with the changed cells and records the undo item, and Close ends what
 * construction began. Destruction without Done restores the snapshot first. The table's
 * is_changing flag marks nested changes, which leave the snapshot, the undo items and the
 * refreshing to the outermost one. While a command runs, Close also takes back an undoable change
 * that pushes the table off the page.
 */
#include "editors/table/table_change.h"

#include <algorithm>
#include <set>

#include "editors/manager/edit_manager.h"
#include "editors/manager/grips.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_editor.h"
#include "pdf/page/page.h"

namespace {

using LiveHandles = std::vector<std::shared_ptr<CJXQPDF_EditHandle>>;

LiveHandles ContentsOfState(const editors::TableState& state) {
  LiveHandles contents;
  for (const auto& row : state.rows) {
    for (const CJXQPDF_TableDataCell& cell : *row) {
      for (auto& content : cell.GetContents()) contents.push_back(std::move(content));
    }
  }
  return contents;
}

// Returns how far contents reach to the right.
float RightOfContents(const CJXQPDF_TableEditHandle& table) {
  float right = table.GetObjectRect().left;
  table.ForEachCell([&](const TableCellPtr& cell) {
    if (!cell->GetContents().empty()) right = std::max(right, cell->GetContentBounds().right);
  });
  return right;
}

}  // namespace

TableChange::TableChange(CJXQPDF_TableEditor& editor, CJXQPDF_TableEditHandle* table, Undoable undoable)
    : editor_(editor), undoable_(undoable) {
  // A failure here leaves table_ null, so the object tests false and its destructor does nothing.
  if (!CJXQPDF_TableEditor::AsTableHandle(table) || table->IsRemoved() || !editor.SelectHandle(table, true))
    return;
  table_ = table;
  // A nested change finds the flag set and keeps table_ without becoming the outermost: its Done
  // only recomputes the geometry, and its destructor neither restores nor closes anything.
  if (std::exchange(table->is_changing, true)) return;
  is_outermost_ = true;
  before_ = editors::TableState::Of(*table);
  table->ForEachCell([&](const TableCellPtr& cell) { old_places_.emplace_back(cell, cell->GetRect()); });
  old_rect_ = table->GetObjectRect();
  if (editor.runs_command_) old_right_ = RightOfContents(*table);
  if (undoable == Undoable::Yes) editor.BeginUndoGroup();
  editor.BeginNoRefresh();
}

TableChange::~TableChange() {
  if (!table_ || is_done_ || !is_outermost_) return;
  before_.Restore(*table_);
  Close();
}

bool TableChange::Close() {
  table_->is_changing = false;
  editor_.EndNoRefresh();
  CJXQ_FloatRect area = table_->GetObjectRect();
  area.UnionNonEmpty(old_rect_);
  if (has_pushed_) area.UnionNonEmpty(table_->GetPDFPage()->GetBBox());
  if (undoable_ == Undoable::Yes && is_done_) {
    const std::vector<CJXQ_FloatRect> cells = table_->SelectedCellRects();
    editor_.RecordUndo(table_->page,
                       std::make_unique<CJXQPDF_TableRefreshRedoUndo>(
                           editor_, *table_, area, cells.empty() ? table_->GetObjectRect() : cells.front()),
                       table_->kind);
  }
  // Checked only after the undo items are recorded, since taking back works on the whole group.
  // The area was computed before, so it still covers where the table had grown to.
  const bool is_taken_back = is_done_ && PushesTableOffPage();
  if (is_taken_back) {
    editor_.GetManager()->GetUndoRecorder().TakeBackGroup(/*reverse_undo=*/true, /*last_item_last=*/true);
  } else if (undoable_ == Undoable::Yes) {
    editor_.EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/is_done_);
  }
  editor_.InvalidateArea(table_->page, area);
  return !is_taken_back;
}

bool TableChange::PushesTableOffPage() const {
  const CJXQPDF_Page* const page = table_->GetPDFPage();
  if (!editor_.runs_command_ || undoable_ == Undoable::No || !page) return false;
  const CJXQ_FloatRect& box = page->GetBBox();
  // The limit is the page or the earlier extent, whichever reaches further, so a table that
  // already hung over can still be edited. With the page ending at 0 and the old bottom at -10,
  // only a bottom more than the tolerance below -10 counts.
  return table_->GetObjectRect().bottom < std::min(box.bottom, old_rect_.bottom) - editors::kTolerance ||
         RightOfContents(*table_) > std::max(box.right, old_right_) + editors::kTolerance;
}

void TableChange::Refresh() { table_->RecomputeGeometry(); }

bool TableChange::Done() {
  is_done_ = true;
  table_->RecomputeGeometry();
  if (!is_outermost_) return true;
  for (const base::Axis axis : {base::Axis::X, base::Axis::Y})
    if (!keeps_size_) editor_.lines().KeepOnPage({*table_, axis}, old_rect_, undoable_);
  Contents removed, added;
  const LiveHandles old = ContentsOfState(before_);
  // What stays in gone after the walk over the cells is in no cell any more. With old contents {a,
  // b} and present contents {b, c}, b is erased, c is not found and counts as added, and a is left
  // over to be removed.
  std::set gone(old.begin(), old.end());
  table_->ForEachCell([&](const TableCellPtr& cell) {
    for (const auto& content : cell->GetContents()) {
      if (gone.erase(content) == 0) added.push_back(content);
    }
  });
  for (const auto& content : old) {
    if (gone.erase(content) == 0 || content->GetOwner() != table_) continue;  // another one has it now
    removed.push_back(content);
    editor_.SetContentShown(*content, false);
  }
  const auto lost = table_->drawing.FindInRemovedLines(table_->grid);
  for (const auto& weak : table_->companions) {
    const auto companion = weak.lock();
    if (!companion || !lost.contains(companion->GetPageObject())) continue;
    if (editor_.SetContentShown(*companion, false)) removed.push_back(companion);
  }
  table_->SetModified(true);
  table_->drawing.Show(*table_);
  table_->drawing.Update(*table_);
  // Read before MakeRoomBelow, so that the undo item holds the growth on both sides of the change.
  const float growth_before = table_->room_below.growth;
  editors::Pushes pushes = editor_.MoveOthersWithCells(*table_, old_rect_, old_places_);
  editor_.MakeRoomBelow(*table_, old_rect_, pushes);
  has_pushed_ = !pushes.empty();
  editor_.MarkDirty(table_->page, editors::Kind::Path);
  if (undoable_ == Undoable::Yes) {
    CJXQPDF_TableChangeRedoUndo::States states = {.before = before_,
                                                  .after = editors::TableState::Of(*table_, &before_),
                                                  .removed = std::move(removed),
                                                  .added = std::move(added),
                                                  .pushes = std::move(pushes),
                                                  .growth_before = growth_before,
                                                  .growth_after = table_->room_below.growth};
    editor_.RecordUndo(table_->page,
                       std::make_unique<CJXQPDF_TableChangeRedoUndo>(editor_, *table_, std::move(states)),
                       table_->kind);
  }
  return Close();
}

bool TableChange::Done(const Cells& selected) {
  // The selection is set before Done because Close reads the rectangles of the selected cells for
  // its refresh item. An empty list clears the selection.
  table_->selection.Clear();
  for (const TableCellPtr& cell : selected) table_->SelectCell(cell);
  return Done();
}
