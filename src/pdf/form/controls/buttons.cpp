/*
 * Turns pointer and key input into the state of buttons. Check boxes and radio buttons change on
 * release, not on press, and ask StateAfterPress for the new state.
 */
#include "pdf/form/controls/buttons.h"

bool CPWL_Button::OnPointer(const PointerEvent& event) {
  // The base class sees every event first, but its answer counts only for events other than the
  // left button's.
  const bool is_used = CPWL_Wnd::OnPointer(event);
  if (event.kind == PointerKind::LeftDown) {
    SetCapture();
  } else if (event.kind == PointerKind::LeftUp) {
    ReleaseCapture();
  } else {
    return is_used;
  }
  return true;
}

CJXQ_FloatRect CPWL_PushButton::GetFocusRect() const {
  return FloatRectDeflatedCopy(GetWindowRect(), static_cast<float>(GetBorderWidth()));
}

void CPWL_CheckableButton::SetCheck(bool checked) {
  changed_ = true;
  checked_ = checked;
}

bool CPWL_CheckableButton::OnChar(char32_t /*character*/, Flags /*flags*/) {
  SetCheck(StateAfterPress());
  return true;
}

bool CPWL_CheckableButton::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerKind::LeftUp) return CPWL_Button::OnPointer(event);
  if (IsReadOnly()) return false;
  SetCheck(StateAfterPress());
  return true;
}
