#include "editors/table/cells/content_moves.h"

#include <algorithm>

#include "editors/manager/grips.h"
#include "editors/section/section_edit.h"

namespace editors {

bool IsUprightText(const CJXQPDF_EditHandle& handle) {
  return SectionOf(handle) && IsNearZero(handle.GetRotation());
}

CJXQ_FloatRect RectOfContent(const CJXQPDF_EditHandle& handle) {
  const CJXQPDF_PageSectionEdit* const section = SectionOf(handle);
  if (!section || !handle.IsEmpty()) return handle.GetBoundingRect(/*with_owner=*/false);
  CJXQ_FloatRect rect = section->GetEdit().GetPlateRect();
  rect.bottom = rect.top - section->GetEdit().GetFontSize();
  return rect;
}

void SetTextWidth(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, float left, float right,
                  Undoable undoable) {
  SectionOf(text)->SetRunsOn(CJXQPDF_PageSectionEdit::RunsOn::Nothing);  // not over the next cell
  const CJXQ_Edit& edit = SectionOf(text)->GetEdit();
  const CJXQ_FloatRect box = edit.GetPlateRect();
  right = std::max(right, left + edit.GetFontSize());
  if (IsNearZero(box.left - left) && IsNearZero(box.right - right)) return;
  if (text.Has(handle_flag::kNewText)) undoable = Undoable::No;  // as with moves; see MoveHandleBy
  text_editor.Resize(&text, box, {left, right, box.bottom, box.top}, /*bind_to_table=*/false, undoable);
}

void AlignParagraphs(CJXQPDF_EditHandle& text, int code, Undoable undoable) {
  CJXQPDF_PageSectionEdit* const section = SectionOf(text);
  if (!section) return;
  CJXQPDF_SectionTextFormat format;
  format.mask = pdf::text_format::kAlignment;
  format.alignment = code & cell_alignment::kCentre ? 1 : code & cell_alignment::kRight ? 2 : 0;
  const bool was_selected = section->GetEdit().IsSelected();
  if (!was_selected) section->SelectAll();
  if (section->GetCurrentAlignment() != format.alignment) section->ApplyTextFormat(format, undoable);
  if (!was_selected) section->SelectNone();
}

CJXQ_PointF ShiftForAlignment(const CJXQ_FloatRect& rect, const CJXQ_FloatRect& area, int code) {
  using namespace cell_alignment;
  CJXQ_PointF by;
  if (code & kLeft) by.x = area.left - rect.left;
  if (code & kCentre) by.x = area.Center().x - rect.Center().x;
  if (code & kRight) by.x = area.right - rect.right;
  if (code & kTop) by.y = area.top - rect.top;
  if (code & kMiddle) by.y = area.Center().y - rect.Center().y;
  if (code & kBottom) by.y = area.bottom - rect.bottom;
  return by;
}

}  // namespace editors
