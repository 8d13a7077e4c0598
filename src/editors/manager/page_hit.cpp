/*
 * Finds the part of an object under a point by asking its editor one hit test after another. The
 * first match wins, so the order of the tests decides where parts overlap. A handle that is
 * missing, invalid, removed or not editable gives an empty PageHit.
 */
#include "editors/manager/page_hit.h"

#include "editors/manager/edit_manager.h"

namespace editors {

PageHit HitOn(const CJXQPDF_EditManager& manager, CJXQPDF_EditHandle* handle, CJXQ_PointF point,
              bool over_other) {
  IJXQPDF_EditorBase* const editor = handle && handle->IsValid() ? manager.GetEditorOf(handle) : nullptr;
  if (!editor || handle->IsRemoved() || !editor->CanEdit(handle)) return {};
  PageHit hit{.handle = handle};
  // Returns a copy of `hit`, so zone, border and cell must be set before this is called.
  const auto found = [&](Part part, int index = -1) {
    hit.part = part;
    hit.index = index;
    return hit;
  };
  const bool is_on_line = !over_other && editor->HitLine(handle, point) > 0;
  // Only the selected object shows its grips.
  if (is_on_line && handle != manager.GetFocusHandle()) return found(Part::Inside);
  if (const std::optional<int> grip = editor->HitGrip(handle, point)) return found(Part::ResizeGrip, *grip);
  if (editor->IsControlPointMode()) {
    if (const std::optional<int> index = editor->HitControlPoint(handle, point))
      return found(Part::ControlPoint, *index);
  }
  if (is_on_line) return found(Part::Inside);
  if (editor->HitMoveAreaAt(handle, point)) return found(Part::Frame);
  // Tables are left out, since a hit inside would hide their borders, zones and cells, which are
  // tested further down.
  if (editor->HitTestObject(handle, point) && !over_other && !handle->IsTableHandle())
    return found(Part::Inside);
  if (editor->CanRotate() && editor->HitRotateGrip(handle->page, handle, point))
    return found(Part::RotateGrip);
  if (const auto border = editor->HitTableBorder(handle, point)) {
    hit.border = *border;
    return found(Part::TableBorder);
  }
  using enum TableZone;
  // Where zones overlap, the earlier one in this list wins.
  for (const TableZone zone : {BottomTab, RightTab, RowStart, RowEnd, ColumnStart, ColumnEnd, RowHeader,
                               ColumnHeader, RowSelector, ColumnSelector}) {
    const std::optional<int> index = editor->HitTableZone(handle, point, zone);
    if (!index) continue;
    hit.zone = zone;
    return found(Part::TableZone, *index);
  }
  if (const auto cell = editor->HitTableCell(handle, point)) {
    hit.cell = *cell;
    return found(Part::TableCell);
  }
  return {};
}

}  // namespace editors
