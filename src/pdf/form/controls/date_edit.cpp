#include "pdf/form/controls/date_edit.h"

#include <algorithm>
#include <cstdio>

#include "pdf/form/controls/combo_box.h"
#include "pdf/form/controls/painter.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/sdk/sdk_annotation.h"

namespace {

class CPWL_DEButton final : public pdf::PopupButton {
 public:
  const char* GetClassName() const override { return "CPWL_DEButton"; }

 protected:
  void Draw(pdf::Canvas& canvas) override {
    constexpr float kHalfWidth = 2.1f, kHalfHeight = 1.05f;
    const CJXQ_FloatRect rect = GetWindowRect();
    if (!canvas.IsScreen() || rect.Width() <= 2 * kHalfWidth || rect.Height() <= 2 * kHalfHeight) return;
    const CJXQ_PointF centre = rect.Center();
    const float tip = GetParentWindow()->IsPopupShown() ? kHalfHeight : -kHalfHeight;
    pdf::FillPolygon(canvas,
                     std::array{centre + CJXQ_PointF{-kHalfWidth, -tip},
                                centre + CJXQ_PointF{kHalfWidth, -tip}, centre + CJXQ_PointF{0, tip}},
                     pdf::ColorFromRgb(0x666666));
  }
};

CPWL_Calendar::Date Today(CJXQ_SystemHandler* system) {
  const pdf::LocalTime host = system ? system->GetHostTimeRecord() : pdf::LocalTime{};
  const auto date = [](int year, int month, int day) {
    return CPWL_Calendar::Date{std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                               std::chrono::day(static_cast<unsigned>(day))};
  };
  if (const CPWL_Calendar::Date told = date(host.year, host.month, host.day); host.year != 0 && told.ok())
    return told;
  const pdf::DateRecord own = GetLocalDateRecord();
  return date(own.year, own.month, own.day);
}

}  // namespace

void CPWL_DateEdit::CreateChildren(const CPWL_CreateParams& params) {
  button_ = AddChild(std::make_unique<CPWL_DEButton>(), pdf::PopupButton::ParamsFrom(params));
  CPWL_CreateParams calendar = params;
  calendar.rect = {};
  calendar.style = PWL_STYLE_CHILD | PWL_STYLE_BORDER | PWL_STYLE_BACKGROUND | PWL_STYLE_NOREFRESHCLIP;
  calendar.background = pdf::GrayColor(1);
  calendar.border_width = 1;
  calendar.border_color = pdf::GrayColor(0);
  calendar.cursor = pdf::cursor::kArrow;
  calendar_ = AddChild(std::make_unique<CPWL_Calendar>(), calendar);
}

void CPWL_DateEdit::RepositionChildren() {
  constexpr float kButtonWidth = 15;
  CJXQ_FloatRect button = GetClientRect();
  if (button.IsEmpty() || !button_) return;
  button.left = std::max(button.right - kButtonWidth, button.left);
  button_->Move(button, /*reposition=*/true, /*repaint=*/false);
}

void CPWL_DateEdit::SetPopup(bool open) {
  if (!calendar_ || open == open_) return;
  if (!open) {
    open_ = false;
    calendar_->SetVisible(false);
    InvalidateRect();
    return;
  }
  if (!filler_ || !GetAttachedData()) return;
  const pdf::PopupPlace place = filler_->PlacePopup(*GetAttachedData(), CPWL_Calendar::kHeight,
                                                    CPWL_Calendar::kHeight, CPWL_Calendar::kWidth);
  if (!calendar_->GetShownDate().ok()) {
    const CPWL_Calendar::Date today = Today(GetSystemHandler());
    calendar_->SetToday(today);
    calendar_->SetShownDate(today);
  }
  const CJXQ_FloatRect field = GetWindowRect();
  const float left = field.left + place.shift.value_or(0);
  const float bottom = place.opens_upward ? field.top : field.bottom - CPWL_Calendar::kHeight;
  open_ = true;
  calendar_->Move({left, left + CPWL_Calendar::kWidth, bottom, bottom + CPWL_Calendar::kHeight},
                  /*reposition=*/true, /*repaint=*/false);
  calendar_->SetVisible(true);
}

void CPWL_DateEdit::EnterDate(std::chrono::year_month_day date) {
  if (auto* const edit = dynamic_cast<CPWL_Edit*>(GetParentWindow())) {
    char text[32];
    std::snprintf(text, sizeof text, "%04d.%02u.%02u", static_cast<int>(date.year()), unsigned(date.month()),
                  unsigned(date.day()));
    const std::string_view digits = text;
    edit->SelectAll();
    edit->ReplaceSelection(std::u16string(digits.begin(), digits.end()));
    edit->SelectAll();
  }
  modified_ = true;
  SetPopup(false);
}

// ---- Events ----

bool CPWL_DateEdit::TakesPoint(CJXQ_PointF point) const {
  return (button_ && button_->HitTestWindow(point)) || (open_ && calendar_->HitTestWindow(point));
}

bool CPWL_DateEdit::OnPointer(const PointerEvent& event) {
  switch (event.kind) {
    case PointerKind::LeftDown:
      if (open_ && calendar_->HitTestWindow(event.point)) return calendar_->OnPointer(event);
      return button_ && button_->HitTestWindow(event.point) && button_->OnPointer(event);
    case PointerKind::LeftUp:
      if (button_ && button_->HoldsMouseCapture()) return button_->OnPointer(event);
      [[fallthrough]];
    case PointerKind::Wheel:
      return open_ && calendar_->OnPointer(event);
    case PointerKind::Move:
      if (open_) calendar_->OnPointer(event);
      SetCursor();
      return true;
    default:
      return CPWL_Wnd::OnPointer(event);
  }
}

CJXQ_FloatRect CPWL_DateEdit::GetFocusRect() const {
  return open_ ? calendar_->GetWindowRect() : CPWL_Wnd::GetFocusRect();
}

void CPWL_DateEdit::Draw(pdf::Canvas& canvas) {
  if (canvas.IsScreen()) CPWL_Wnd::Draw(canvas);
}
