/*
 * Keeps the two ends of the insertion point and notes when it is placed anew, for TakeMoved to
 * report.
 */
#include "pdf/form/controls/caret.h"

void CPWL_Caret::SetCaret(bool visible, CJXQ_PointF head, CJXQ_PointF foot) {
  if (!visible) {
    head_ = foot_ = {};
    SetOwnVisible(false);
    return;
  }
  // Being shown again after hiding counts as a move, even at the old place.
  if (IsVisible() && head == head_ && foot == foot_) return;
  moved_ = true;
  head_ = head;
  foot_ = foot;
  SetOwnVisible(true);
}

CJXQ_FloatRect CPWL_Caret::GetCaretRect() const {
  return CJXQ_FloatRect{foot_.x, head_.x + kLineWidth, foot_.y, head_.y}.Normalized();
}
