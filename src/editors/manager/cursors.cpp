// Chooses the cursor that the application shows. The codes are those of the application.

#include "editors/manager/edit_manager.h"
#include "editors/manager/page_hit.h"
#include "editors/table/table_controls.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using editors::DragKind;
using editors::Part;

namespace {

namespace cursor {
constexpr int kArrow = 0;
constexpr int kMoving = 1;
constexpr int kMove = 2;
constexpr int kAdd = 9;
constexpr int kRotate = 11;
constexpr int kRotating = 12;
constexpr int kCell = 59;
constexpr int kRow = 165, kColumn = 167;
constexpr int kText = 208;
constexpr int kFirstPathTool = 266;  // of four, in the order of the tools
constexpr int kControlPoint = 270;
constexpr int kVerticalLine = -14, kHorizontalLine = -15;
constexpr int kInsertLine = -21;
}  // namespace cursor

}  // namespace

int GripIndexForAngle(const CPDFSDK_ViewPage& page, float degrees, int grip) {
  float shown = degrees + 360 - page.PageViewGetRotationDegrees();
  while (shown >= 360) shown -= 360;
  const bool is_upright = shown > 315 || shown <= 45 || (shown > 135 && shown <= 225);
  return is_upright ? grip : (grip + 2) % 8;
}

int GripCursor(int grip) {
  constexpr int kCursors[] = {16, 13, 15, 14};  // opposite grips have the same
  return kCursors[grip % 4];
}

bool CJXQPDF_EditManager::SetToolCursor(const CPDFSDK_ViewPage& page) const {
  if (!editors::IsPathTool(page)) return false;
  SetCursor(cursor::kFirstPathTool + page.GetSDKDocument().GetEditTool() - editors::tool::kFirstForPaths);
  return true;
}

std::optional<int> CJXQPDF_EditManager::CursorFor(CPDFSDK_ViewPage& page, Handle& handle,
                                                  CJXQ_PointF point) const {
  const auto grip_cursor = [&](int grip) {
    return GripCursor(GripIndexForAngle(page, handle.GetRotation(), grip));
  };
  const auto line_cursor = [&](const editors::TableBorderHit& border) {
    const float rotation = page.PageViewGetRotationDegrees();
    const bool is_level = editors::IsNearZero(rotation) || editors::IsNearZero(rotation - 180);
    return ((border.direction & 1) != 0) == is_level ? cursor::kHorizontalLine : cursor::kVerticalLine;
  };
  if (handle.Has(editors::handle_flag::kNewText)) return cursor::kArrow;
  switch (drag_) {
    case DragKind::Move:
      return cursor::kMoving;
    case DragKind::Rotate:
      return point == press_point_ ? cursor::kRotate : cursor::kRotating;
    case DragKind::Resize:
      return grip_cursor(drag_index_);
    case DragKind::TableBorder:
      return line_cursor(table_border_);
    case DragKind::ControlPoint:
      return cursor::kControlPoint;
    case DragKind::None:
      break;
  }
  const bool selects_lines = band_ == editors::Band::Rows || band_ == editors::Band::Columns;
  if (selects_lines && handle.IsTableHandle()) {
    IJXQPDF_EditorBase* const tables = GetEditorOf(&handle);
    if (tables && tables->HitTestObject(&handle, point)) return cursor::kArrow;
    const auto& table = static_cast<const CJXQPDF_TableEditHandle&>(handle);
    if (editors::TableControls(table, DrawnScale()).has_markers()) return cursor::kInsertLine;
    return band_ == editors::Band::Rows ? cursor::kRow : cursor::kColumn;
  }
  const bool is_focus = &handle == GetFocusHandle();
  const editors::PageHit hit = editors::HitOn(*this, &handle, point);
  IJXQPDF_EditorBase* const editor = GetEditorOf(&handle);
  switch (hit.part) {
    case Part::ResizeGrip:
      if (is_focus) return handle.IsTableHandle() ? 15 : grip_cursor(hit.index);
      break;
    case Part::ControlPoint:
      return cursor::kControlPoint;
    case Part::Frame:
      return cursor::kMove;
    case Part::RotateGrip:
      if (is_focus && editor->CanRotate()) return cursor::kRotate;
      return {};
    case Part::TableBorder:
      return line_cursor(hit.border);
    case Part::TableZone:
      using enum editors::TableZone;
      if (hit.zone == BottomTab || hit.zone == RightTab) return cursor::kArrow;
      if (hit.zone == RowHeader) return cursor::kRow;
      return hit.zone == ColumnHeader ? cursor::kColumn : cursor::kInsertLine;
    case Part::TableCell:
      return cursor::kCell;
    case Part::Inside:
    case Part::None:
      break;
  }
  if (!editor || !editor->HitTestObject(&handle, point)) return {};
  if (!handle.IsMixedHandle()) return editor->HasTextInput() ? cursor::kText : cursor::kMove;
  for (const auto& member : static_cast<CJXQPDF_MixedEditHandle&>(handle).GetMembers()) {
    IJXQPDF_EditorBase* const of_member = GetEditorOf(member.get());
    if (!of_member) continue;
    if (of_member->HitMoveArea(member.get(), point)) return cursor::kMove;
    if (of_member->HitTestObject(member.get(), point))
      return of_member->HasTextInput() ? cursor::kText : cursor::kMove;
  }
  return cursor::kArrow;
}

void CJXQPDF_EditManager::UpdateCursor(CPDFSDK_ViewPage& page, Handle* handle, CJXQ_PointF point,
                                       pdf::EventFlags flags) {
  if (!handle || !handle->IsValid() || (!handle->IsPathHandle() && SetToolCursor(page))) return;
  const Handle* const focus = GetFocusHandle();
  constexpr pdf::EventFlags kAdds = pdf::kShiftKey | pdf::kCtrlKey;
  if (focus && focus->page != &page && (flags & kAdds)) {
    SetCursor(cursor::kAdd);
    return;
  }
  const std::optional<int> code = CursorFor(page, *handle, point);
  if (clip_editing_ && code == cursor::kMove) return;
  if (code) {
    SetCursor(*code);
  } else if (!SetToolCursor(page)) {
    SetCursor(cursor::kArrow);
  }
}
