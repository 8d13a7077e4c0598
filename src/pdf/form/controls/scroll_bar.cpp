/*
 * A vertical scroll bar: it turns a scroll range into the place of a thumb, and clicks and drags
 * into positions that it reports to its parent window. Positions count down from 0 at the
 * content's top to maximum_, while the owner's y runs upwards, so content_max - y leads from one
 * to the other. The thumb is a child window that hands the mouse on to the bar, which keeps the
 * state of the drag. Positions set by the owner move the thumb but are not reported back.
 */
#include "pdf/form/controls/scroll_bar.h"

#include <algorithm>
#include <cmath>

#include "pdf/form/controls/painter.h"

namespace {

constexpr float kScrollTolerance = 0.0001f;

class CPWL_SBButton final : public CPWL_Wnd {
 public:
  const char* GetClassName() const override { return "CPWL_SBButton"; }

  bool OnPointer(const PointerEvent& event) override {
    const bool is_used = CPWL_Wnd::OnPointer(event);
    switch (event.kind) {
      case PointerKind::LeftDown:
        bar().BeginDrag(event.point);
        // With the capture, moves and the release still arrive when the pointer has left the
        // narrow thumb.
        SetCapture();
        return true;
      case PointerKind::LeftUp:
        bar().EndDrag();
        ReleaseCapture();
        return true;
      case PointerKind::Move:
        // Comes with each move; the bar ignores it unless a drag has begun.
        bar().Drag(event.point);
        return true;
      default:
        return is_used;
    }
  }

 protected:
  void Draw(pdf::Canvas& canvas) override {
    constexpr pdf::DeviceColor kThumb = pdf::ColorFromRgb(0xD9D9D9);
    constexpr float kRadius = CPWL_ScrollBar::kWidth / 2;
    const CJXQ_FloatRect rect = GetWindowRect();
    if (!canvas.IsScreen()) {
      CPWL_Wnd::Draw(canvas);
    } else if (std::min(rect.Width(), rect.Height()) < kRadius) {
      canvas.FillRect(rect, kThumb);
    } else {
      const auto [l, r, b, t] = rect;
      CJXQ_PathData capsule;
      capsule.MoveTo(l, t - kRadius);
      // One curve spans the whole width. With its handles at the height of t, it rises only three
      // quarters of kRadius, so the capsule ends a little inside the rectangle.
      capsule.CurveTo(l, t, r, t, r, t - kRadius);
      capsule.LineTo(r, b + kRadius);
      capsule.CurveTo(r, b, l, b, l, b + kRadius);
      capsule.CloseFigure();
      canvas.Fill(capsule, kThumb);
    }
  }

 private:
  // The thumb must be a direct child of a CPWL_ScrollBar for this cast to hold.
  CPWL_ScrollBar& bar() const { return static_cast<CPWL_ScrollBar&>(*GetParentWindow()); }
};

}  // namespace

void CPWL_ScrollBar::CreateChildren(const CPWL_CreateParams& params) {
  CPWL_CreateParams thumb = params;
  thumb.style =
      PWL_STYLE_CHILD | PWL_STYLE_BORDER | PWL_STYLE_BACKGROUND | PWL_STYLE_VISIBLE | PWL_STYLE_NOREFRESHCLIP;
  thumb.border_style = CPWL_BorderStyle::Beveled;
  thumb.border_width = 2;
  thumb_ = AddChild(std::make_unique<CPWL_SBButton>(), thumb);
}

void CPWL_ScrollBar::RepositionChildren() {
  constexpr float kLeastHeight = 4;
  const CJXQ_FloatRect area = GetClientRect();
  if (IsVisible() && area.Height() <= kLeastHeight + kScrollTolerance) SetVisible(false);
  PlaceThumb(/*repaint=*/false);
}

void CPWL_ScrollBar::Draw(pdf::Canvas& canvas) {
  if (!canvas.IsScreen()) CPWL_Wnd::Draw(canvas);
}

// ---- Positions ----

float CPWL_ScrollBar::Length() const {
  // The whole content: the range that can be scrolled and one view. The 1 in place of 0 keeps
  // PositionToCoordinate from dividing by zero.
  const float length = maximum_ + plate_width_;
  return length == 0 ? 1 : length;
}

float CPWL_ScrollBar::PositionToCoordinate(float position) const {
  const CJXQ_FloatRect area = GetClientRect();
  // In an area 100 high, with a maximum of 300 and a plate of 100, position 150 lies 37.5 below
  // the top. CoordinateToPosition is the inverse.
  return area.top - position * area.Height() / Length();
}

float CPWL_ScrollBar::CoordinateToPosition(float y) const {
  const CJXQ_FloatRect area = GetClientRect();
  return area.Height() > 0 ? Length() * (area.top - y) / area.Height() : 0;
}

bool CPWL_ScrollBar::SetPosition(float position) {
  // Out of range, the old position stays and the caller learns of it by false. In this form the
  // test refuses NaN too.
  if (!(position >= -kScrollTolerance && position <= maximum_ + kScrollTolerance)) return false;
  position_ = position;
  return true;
}

void CPWL_ScrollBar::PlaceThumb(bool repaint) {
  constexpr float kLeastThumb = 2;
  if (!thumb_ || !thumb_->IsVisible()) return;
  const CJXQ_FloatRect area = GetClientRect();
  float top = PositionToCoordinate(position_);
  float bottom = PositionToCoordinate(position_ + plate_width_);
  // In very long content the thumb would be too thin to grasp, so it grows downwards. Near the end
  // that would take it out of the area, and the next step pushes it up again.
  if (top - bottom < kLeastThumb - kScrollTolerance) bottom = top - kLeastThumb;
  if (bottom < area.bottom - kScrollTolerance) {
    bottom = area.bottom;
    top = area.bottom + kLeastThumb;
  }
  thumb_->Move({area.left, area.right, bottom, top}, /*reposition=*/true, repaint);
}

void CPWL_ScrollBar::NotifyOwnerOfPosition() { GetParentWindow()->OnScrolled(info_.content_max - position_); }

void CPWL_ScrollBar::SetScrollInfo(const CPWL_ScrollInfo& info) {
  if (info == info_) return;
  info_ = info;
  if (thumb_) {
    // Content from 0 to 500 in a view of 100 gives a maximum of 400. Content that fits gives 0,
    // and the thumb then fills the bar. The position is clamped to the new range before the thumb
    // is placed.
    maximum_ = std::max(info.content_max - info.content_min - info.plate_width, 0.0f);
    position_ = std::clamp(position_, 0.0f, maximum_);
    plate_width_ = info.plate_width;
    thumb_->SetVisible(true);
    PlaceThumb(/*repaint=*/true);
  }
  big_step_ = info.big_step;
}

void CPWL_ScrollBar::SetScrollPosition(float y) {
  const float before = position_;
  // SetPosition has to run first, since the comparison needs the new position_.
  if (SetPosition(info_.content_max - y) && std::abs(position_ - before) > kScrollTolerance)
    PlaceThumb(/*repaint=*/true);
}

// ---- The mouse ----

void CPWL_ScrollBar::SetOpacity(uint8_t transparency) {
  if (!HasFlag(PWL_STYLE_AUTOTRANSPARENT) || GetTransparency() == transparency) return;
  SetTransparency(transparency);
  InvalidateRect();
}

bool CPWL_ScrollBar::OnPointer(const PointerEvent& event) {
  const bool is_on_thumb = CPWL_Wnd::OnPointer(event);
  if (event.kind == PointerKind::LeftUp) {
    SetOpacity(kIdleTransparency);
    EndTimer();
    dragging_ = false;
    return true;
  }
  if (event.kind != PointerKind::LeftDown) return is_on_thumb;
  SetOpacity(UINT8_MAX);
  if (is_on_thumb || !thumb_ || !thumb_->IsVisible() ||
      !GetClientRect().ContainsPoint(event.point.x, event.point.y))
    return is_on_thumb;
  const CJXQ_FloatRect thumb = thumb_->GetWindowRect();
  if (event.point.y > thumb.top) {
    // SetPosition refuses a step beyond the end, and the bar then goes to the end itself: from 30,
    // a step of 50 up would give -20 and so becomes 0.
    if (!SetPosition(position_ - big_step_)) SetPosition(0);
  } else if (event.point.y < thumb.bottom) {
    if (!SetPosition(position_ + big_step_)) SetPosition(maximum_);
  }
  PlaceThumb(/*repaint=*/true);
  NotifyOwnerOfPosition();
  return true;
}

void CPWL_ScrollBar::BeginDrag(CJXQ_PointF point) {
  dragging_ = true;
  drag_y_ = point.y;
  // Drag measures from where the pointer and the thumb were at the start, not from the last move,
  // so rounding doesn't add up.
  drag_top_ = thumb_->GetWindowRect().top;
}

void CPWL_ScrollBar::Drag(CJXQ_PointF point) {
  if (!dragging_ || std::abs(point.y - drag_y_) < 1) return;
  const float before = position_;
  // Clamped first, so that SetPosition doesn't refuse it and the thumb stops at the ends. In an
  // area 100 high for a length of 400, 10 units down scroll by 40.
  SetPosition(std::clamp(CoordinateToPosition(drag_top_ + point.y - drag_y_), 0.0f, maximum_));
  // Beyond the ends the position no longer changes, and the owner hears nothing.
  if (std::abs(position_ - before) <= kScrollTolerance) return;
  PlaceThumb(/*repaint=*/true);
  NotifyOwnerOfPosition();
}
