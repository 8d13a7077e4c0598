#include "pdf/form/controls/buttons.h"

bool CPWL_Button::OnLeftDown(CJXQ_PointF point, Flags flags) {
  CPWL_Wnd::OnLeftDown(point, flags);
  SetCapture();
  return true;
}

bool CPWL_Button::OnLeftUp(CJXQ_PointF point, Flags flags) {
  CPWL_Wnd::OnLeftUp(point, flags);
  ReleaseCapture();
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

bool CPWL_CheckableButton::OnLeftUp(CJXQ_PointF /*point*/, Flags /*flags*/) {
  if (IsReadOnly()) return false;
  SetCheck(StateAfterPress());
  return true;
}
