// Moves and resizes tables, and handles the dragging of their borders.

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/model/table_axis.h"
#include "editors/table/table_change.h"
#include "editors/table/table_editor.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

using base::Axis;
using base::Side;
using editors::Phase;

namespace {

// Moves all edges by the same amount, so sizes stay. The cells follow only when the caller
// recomputes the geometry.
void ShiftGrid(CJXQPDF_TableEditHandle& table, CJXQ_PointF by) {
  for (float& x : table.grid.xs) x += by.x;
  for (float& y : table.grid.ys) y += by.y;
}

}  // namespace

bool CJXQPDF_TableEditor::Move(Handle* handle, const CJXQ_FloatRect& target, bool /*bind_to_table*/,
                               Undoable undoable) {
  Table* const table = AsTableHandle(handle);
  if (!table || target.IsEmpty()) return false;
  if (table->rows.empty()) return true;
  const CJXQ_FloatRect old_rect = table->GetObjectRect();
  // Only the lower left corner of `target` counts, not its size. From (100, 500) to (130, 480)
  // everything moves by (30, -20).
  const CJXQ_PointF by = {target.left - old_rect.left, target.bottom - old_rect.bottom};
  const auto move_all = [&] {
    ShiftGrid(*table, by);
    table->ForEachCell([&](const TableCellPtr& cell) { MoveHandlesBy(cell->GetContents(), by, undoable); });
    table->RecomputeGeometry();
  };
  // A table that is not placed yet has nothing on a page to update, so it moves without a
  // TableChange and keeps its selection.
  if (table->off_page_contents) {
    move_all();
    return true;
  }
  TableChange change(*this, table, undoable);
  if (!change) return false;
  move_all();
  table->SelectCellsInRect(table->GetObjectRect());
  return change.Done();
}

bool CJXQPDF_TableEditor::Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to,
                                 bool /*bind_to_table*/, Undoable undoable) {
  Table* const table = AsTableHandle(handle);
  if (!table || from.IsEmpty() || to.IsEmpty()) return false;
  TableChange change(*this, table, undoable);
  if (!change) return false;
  change.KeepSize();
  // The heights are noted before the columns change, because narrower or wider columns can break
  // texts anew and so alter the rows. Rows are then scaled from what they were.
  std::map<int, float> heights;
  const TableAxis rows(*table, Axis::Y);
  for (const Table::Row& row : table->rows) {
    const int first = row.front()->row, next = rows.NextStart(first);
    // A negative result means that no row starts after this one, so the last row ends at the final
    // edge.
    heights[first] = rows.GetEdge(next < 0 ? rows.Count() : next) - rows.GetEdge(first);
  }
  // Only the ratio of the two rectangles matters: from a width of 200 to one of 300, the columns
  // are scaled by 1.5.
  lines().ScaleColumnWidths(*table, to.Width() / from.Width(), undoable);
  lines().ScaleRowHeights(*table, heights, to.Height() / from.Height(), undoable);
  table->SelectCellsInRect(table->GetObjectRect());
  return change.Done();
}

bool CJXQPDF_TableEditor::TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, Phase phase,
                                    bool snaps) {
  Table* const table = AsTableHandle(handle);
  if (!table) return IJXQPDF_EditorBase::TrackMove(page, nullptr, point, phase, snaps);
  // The base class handles the release and may drop the handle, which is still used below.
  const HandlePtr keep = table->shared_from_this();
  if (phase == Phase::Press) table->SelectCellsInRect(table->GetObjectRect());
  // Read before the base class ends the drag. An empty rectangle means that nothing was moved, so
  // nothing is reported.
  const bool moves = phase == Phase::Release && !table->track_rect.IsEmpty();
  IJXQPDF_EditorBase::TrackMove(page, table, point, phase, snaps);
  if (moves) ReportScriptResult("MoveTable", true);
  if (phase == Phase::Release || phase == Phase::Cancel) PostNotice(pdf::EditNotice::HideOutlines);
  // Asked for after the base class has run, since the focus may be another one by then.
  const Handle* const focus = GetFocusHandle();
  if (phase == Phase::Release && focus && focus->IsMixedHandle()) table->selection.Clear();
  return true;
}

bool CJXQPDF_TableEditor::TrackResize(Handle* handle, CJXQ_PointF point, int grip, Phase phase,
                                      bool keep_ratio) {
  Table* const table = AsTableHandle(handle);
  if (!table) return IJXQPDF_EditorBase::TrackResize(nullptr, point, grip, phase, keep_ratio);
  // Press, drag and cancel are left to the base class. Only the release is handled here, as the
  // table scales by its columns and rows.
  if (phase != Phase::Release) {
    if (phase == Phase::Press) table->SelectCellsInRect(table->GetObjectRect());
    IJXQPDF_EditorBase::TrackResize(table, point, grip, phase, keep_ratio);
    return true;
  }
  // Both must be read before ResetDrag. Dragging a grip past the opposite side can turn the
  // rectangle over, hence Normalized.
  const CJXQ_FloatRect old_rect = table->GetObjectRect(), target = table->track_rect.Normalized();
  ResetDrag(table);
  if (target.IsEmpty()) return true;
  // Resize and the Move that may follow become one undo step.
  BeginUndoGroup();
  Resize(table, old_rect, target, /*bind_to_table=*/true, Undoable::Yes);
  // Resize keeps the upper left corner, but the one opposite to the grip must stay where it is.
  const bool is_left = grip == 0 || grip == 6 || grip == 7, is_top = grip == 4 || grip == 5 || grip == 6;
  CJXQ_FloatRect rect = table->GetObjectRect();
  // Measured from the size the table really got, since contents may stop it from shrinking to
  // `target`. If the left grip of a table from 100 to 300 is dragged to 150, Resize gives 100 to
  // 250, and a shift by 300 - 250 = 50 gives 150 to 300.
  const CJXQ_PointF by = {is_left ? old_rect.right - rect.right : 0,
                          is_top ? old_rect.bottom - rect.bottom : 0};
  if (!editors::IsNearZero(by.x) || !editors::IsNearZero(by.y)) {
    rect.Translate(by.x, by.y);
    Move(table, rect, /*bind_to_table=*/false, Undoable::Yes);
  }
  EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/false);
  const Handle* const focus = GetFocusHandle();
  if (focus && focus->IsMixedHandle()) table->selection.Clear();
  ReportScriptResult("ScaleTable", true);
  return true;
}

bool CJXQPDF_TableEditor::TrackTableBorder(Handle* handle, CJXQ_PointF point, editors::TableBorderHit& border,
                                           Phase phase, bool /*flag*/) {
  Table* const table = AsTableHandle(handle);
  // `direction` is used as an index into kSides, so it is checked before anything else.
  if (!table || border.direction < 0 || border.direction >= std::ssize(base::kSides)) return false;
  const Side side = base::kSides[border.direction];
  // Left and right borders are upright lines and move along x only, the others along y only.
  const bool is_upright = base::AxisOf(side) == Axis::X;
  const CJXQ_FloatRect rect = table->GetObjectRect();
  if (phase == Phase::Press || phase == Phase::Drag) {
    if (!table->CellAt(border.first, border.second) || !GetManager() ||
        GetManager()->GetLastPointerPage() != table->page)
      return false;
    if (phase == Phase::Press) press_point_ = point;
    // The whole rectangle of the table is shifted, though only one border moves: track_rect just
    // carries the distance to the release. Pressed at x = 200 and dragged to 230, a table at 100
    // gets a track rectangle at 130, from which the release finds 30 again. Without a press point
    // the distance is zero.
    CJXQ_FloatRect dragged = rect;
    const CJXQ_PointF travel = point - press_point_.value_or(point);
    is_upright ? dragged.Translate(travel.x, 0) : dragged.Translate(0, travel.y);
    table->SetTrackRect(dragged);
    pdf::EditGuideLine guide = {.from = {rect.left, point.y},
                                .to = {rect.right, point.y},
                                .page_index = table->page->PageViewGetPageIndex()};
    if (is_upright) {
      guide.from = {point.x, rect.top};
      guide.to = {point.x, rect.bottom};
    }
    PostGuideLines({guide});
    return true;
  }
  // Copied before ResetDrag ends the drag. The point of the release itself is not used.
  const CJXQ_FloatRect dragged = table->track_rect;
  ResetDrag(table);
  if (phase == Phase::Cancel || dragged.IsEmpty()) return true;
  CJXQ_PointF by = {dragged.left - rect.left, dragged.top - rect.top};
  if (editors::IsNearZero(is_upright ? by.x : by.y)) return true;  // a click
  if (const CJXQPDF_Page* const page = table->GetPDFPage()) {
    // The edge of the table must stay on the page.
    const CJXQ_FloatRect& box = page->GetBBox();
    // The limit comes from the edge of the table, whichever cell the border belongs to. With the
    // page starting at 0 and the table at 20, a drag by -50 to the left is cut to -20.
    if (side == Side::Left) by.x = std::max(by.x, box.left - rect.left);
    if (side == Side::Right) by.x = std::min(by.x, box.right - rect.right);
    if (side == Side::Bottom) by.y = std::max(by.y, box.bottom - rect.bottom);
    if (side == Side::Top) by.y = std::min(by.y, box.top - rect.top);
  }
  lines().ResizeByEdge(*table, border, by);
  return true;
}
