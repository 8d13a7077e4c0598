#pragma once

#include <utility>
#include <vector>

#include "pdf/form/controls/control.h"

// The insertion point of a text control. On the screen the application shows it, which hears of every move.
class CPWL_Caret final : public CPWL_Wnd {
 public:
  static constexpr float kLineWidth = 0.1f;

  void SetCaret(bool visible, CJXQ_PointF head, CJXQ_PointF foot);
  CJXQ_PointF GetHead() const { return head_; }
  CJXQ_PointF GetFoot() const { return foot_; }
  CJXQ_FloatRect GetCaretRect() const;
  void AppendCaretPoints(std::vector<CJXQ_PointF>& points) const {
    points.insert(points.end(), {head_, foot_});
  }
  bool TakeMoved() { return std::exchange(moved_, false); }  // since it was last asked

  // It shows itself when it is placed.
  void SetVisible(bool /*visible*/) override {}

 protected:
  void Draw(pdf::Canvas& /*canvas*/) override {}

 private:
  CJXQ_PointF head_, foot_;
  bool moved_ = false;
};
