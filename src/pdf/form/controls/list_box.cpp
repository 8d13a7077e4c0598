/*
 * Shows a list of options and lets the user choose among them, while `list_` holds the rows, the
 * selection and the scroll position. Keys and letters save the selection in `before_`, change
 * `list_` and then call Report, which asks the filler and puts `before_` back on refusal. A mouse
 * drag does the same in two halves: Press saves, and the release reports once for the whole drag.
 * `list_` answers through the listener methods, which pass its scroll range and position on to the
 * scroll bar; moves of the bar come back through OnScrolled.
 */
#include "pdf/form/controls/list_box.h"

#include <algorithm>

#include "pdf/form/controls/keys.h"
#include "pdf/form/controls/painter.h"
#include "pdf/form/controls/scroll_bar.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/sdk/page_view.h"

using pdf::ControlState;

void CPWL_ListBox::OnCreated() {
  list_.SetFontMap(GetFontMap());
  list_.SetFontSize(GetCreationParams().font_size);
  list_.SetMultiSelect(HasFlag(kMultipleSelection));
  // Set last, so that the relayout in SetFontSize does not yet call back into this control.
  list_.SetListener(this);
}

void CPWL_ListBox::RepositionChildren() {
  CPWL_Wnd::RepositionChildren();
  list_.SetViewRect(
      FloatRectDeflatedCopy(GetWindowRect(), static_cast<float>(GetBorderWidth() + GetInnerFrameWidth())));
}

int CPWL_ListBox::ScrollToFirstSelected() {
  // With nothing selected the index is -1, which ScrollIntoView ignores, so the list stays where
  // it is.
  list_.ScrollIntoView(list_.GetFirstSelectedIndex());
  return list_.GetTopIndex();
}

pdf::KeyStrokeVerdict CPWL_ListBox::NotifySelectionChanged(bool key_down, Flags flags) {
  // Set even when there is no filler, as IsModified rests on it alone.
  has_reported_ = true;
  if (!filler_) return {};
  CPDFSDK_FieldActionData data;
  data.change = list_.GetCurrentText();
  data.selection_end = data.change.GetLength();
  data.key_down = key_down;
  return filler_->OnKeyStroke(GetAttachedData(), std::move(data), flags);
}

std::vector<int> CPWL_ListBox::GetSelection() const {
  std::vector<int> selection;
  for (int i = 0; i < GetItemCount(); ++i) {
    if (IsSelected(i)) selection.push_back(i);
  }
  return selection;
}

void CPWL_ListBox::Report(bool key_down, Flags flags) {
  const pdf::KeyStrokeVerdict verdict = NotifySelectionChanged(key_down, flags);
  // After `exit` the list is not touched again, even if the choice was refused.
  if (verdict.exit || !verdict.refused) return;
  list_.ClearSelection();
  for (const int index : before_) SelectItem(index);
}

// ---- Scrolling ----

void CPWL_ListBox::ScrollInfoYChanged() {
  CPWL_ScrollBar* const bar = GetVScrollBar();
  if (!bar) return;
  const CJXQ_FloatRect& view = list_.GetViewRect();
  const float height = list_.GetContentHeight();
  // The range is that of the unscrolled content: with the view's top at 100 and 250 of content it
  // runs from -150 to 100.
  bar->SetScrollInfo({view.top - height, view.top, view.Height(), view.Height(), list_.GetFirstItemHeight()});
  // The margin keeps rounding from showing a bar for content that just fits.
  const bool is_needed = height > view.Height() + 0.0001f;
  if (bar->IsVisible() != is_needed) bar->SetVisible(is_needed);
}

void CPWL_ListBox::ScrollPosYChanged(float y) {
  // If the bar answers through OnScrolled with the same position, SetScrollOrigin finds no change
  // and the exchange ends.
  if (GetVScrollBar()) GetVScrollBar()->SetScrollPosition(y);
}

bool CPWL_ListBox::IsListScrollBarShown() const {
  return !GetParentWindow() && GetVScrollBar() && GetVScrollBar()->IsVisible();
}

// Only the sign of `delta` counts, so each event moves the content by 3 units. At either end the
// list clamps the origin, and the result is still true.
bool CPWL_ListBox::ScrollByWheel(int delta) {
  constexpr float kStep = 3;
  if (!GetVScrollBar()) return false;
  // The origin sinks as the content rises.
  list_.SetScrollOrigin(list_.GetScrollOrigin() + (delta < 0 ? -kStep : kStep));
  return true;
}

// ---- Events ----

bool CPWL_ListBox::OnKeyDown(int key, Flags flags) {
  CPWL_Wnd::OnKeyDown(key, flags);
  const bool shift = IsShiftKeyDown(flags), ctrl = IsCtrlKeyDown(flags);
  // Must precede the move, since Report restores this selection if the new one is refused.
  before_ = GetSelection();
  switch (key) {
    case pdf::key::kUp:
      list_.KeyUp(shift, ctrl);
      break;
    case pdf::key::kDown:
      list_.KeyDown(shift, ctrl);
      break;
    case pdf::key::kHome:
    case pdf::key::kLeft:
      list_.KeyHome(shift, ctrl);
      break;
    case pdf::key::kEnd:
    case pdf::key::kRight:
      list_.KeyEnd(shift, ctrl);
      break;
    default:
      return false;
  }
  Report(/*key_down=*/true, flags);
  return true;
}

bool CPWL_ListBox::OnChar(char32_t character, Flags flags) {
  CPWL_Wnd::OnChar(character, flags);
  before_ = GetSelection();
  // False means that the letter leads to no other row, so there is nothing to report.
  if (!list_.TypeAhead(character, IsShiftKeyDown(flags), IsCtrlKeyDown(flags))) return false;
  Report(/*key_down=*/true, flags);
  return true;
}

bool CPWL_ListBox::OnPointer(const PointerEvent& event) {
  if (event.kind == PointerKind::Wheel) {
    if (!ScrollByWheel(event.wheel)) return false;
    // The selection has not changed, so there is nothing to take back and the verdict is dropped.
    NotifySelectionChanged(/*key_down=*/false, event.keys);
    return true;
  }
  const bool is_used = CPWL_Wnd::OnPointer(event);
  switch (event.kind) {
    case PointerKind::LeftDown:
      if (!is_used) Press(event);
      return true;
    case PointerKind::LeftUp:
      if (EndPress()) Report(/*key_down=*/false, event.keys);
      return true;
    case PointerKind::Move:
      if (pressed_) {
        list_.PointerMove(event.point, IsShiftKeyDown(event.keys), IsCtrlKeyDown(event.keys));
      } else {
        // HitTest yields a row for any point, even 0 for an empty list, so both conditions are
        // checked first.
        const bool is_over_items = HitTestClient(event.point) && list_.GetItemCount() > 0;
        list_.SetHotItem(is_over_items ? list_.HitTest(event.point) : -1);
      }
      return true;
    default:
      return is_used;
  }
}

void CPWL_ListBox::Press(const PointerEvent& event) {
  const CJXQ_PointF point = event.point;
  if (CPWL_ScrollBar* const bar = GetVScrollBar(); bar && bar->IsVisible()) {
    const CPWL_ScrollBar::Strip strip = bar->press_strip;
    const CJXQ_FloatRect area = bar->GetClientRect(), client = GetClientRect();
    if (point.x >= strip.left && point.x <= strip.right && point.y >= client.bottom &&
        point.y <= client.top) {
      // Maps the strip across the bar's width: in a strip from 90 to 110, x = 95 gives 0.25, which
      // on a bar from 100 to 108 is 102. The lower bound avoids division by zero for an empty
      // strip.
      const float share = (point.x - strip.left) / std::max(strip.right - strip.left, 0.0001f);
      if (bar->OnPointer(event.At({area.left + share * area.Width(), point.y}))) return;
    }
  }
  if (!HitTestClient(point)) return;
  pressed_ = true;
  before_ = GetSelection();
  SetFocus();
  SetCapture();
  list_.PointerDown(point, IsShiftKeyDown(event.keys), IsCtrlKeyDown(event.keys));
}

// A release without a press on the rows, such as one after using the scroll bar, gives false and
// so causes no report.
bool CPWL_ListBox::EndPress() {
  if (!pressed_) return false;
  ReleaseCapture();
  pressed_ = false;
  return true;
}

CJXQ_FloatRect CPWL_ListBox::GetFocusRect() const {
  if (!list_.IsMultiSelect()) return CPWL_Wnd::GetFocusRect();
  // Clipped, because the caret's row may be scrolled partly or wholly out of view.
  return list_.GetItemRect(list_.GetCaretIndex()).Intersected(GetClientRect());
}

// ---- Looks ----

bool CPWL_ListBox::IsThemed(const pdf::Canvas& canvas) const {
  return canvas.IsScreen() && (!IsReadOnly() || GetParentWindow()) &&
         GetAppearanceState() != ControlState::Normal;
}

void CPWL_ListBox::DrawStateBorder(pdf::Canvas& canvas) {
  pdf::WidgetBorder border;
  border.width = 0.75f;
  border.color = GetAppearanceState() == ControlState::Hovered ? pdf::kHoverColor : pdf::kPressedColor;
  DrawBorder(canvas, GetWindowRect(), border);
}

void CPWL_ListBox::DrawItem(pdf::Canvas& canvas, int index) {
  constexpr pdf::DeviceColor kHotRow = pdf::ColorFromRgb(0xF2F2F2),
                             kSelectedRow = pdf::ColorFromRgb(0xE6E6E6);
  constexpr uint8_t kRowTextAlpha = 0xCC;
  const CJXQ_FloatRect rect = list_.GetItemRect(index).Intersected(GetClientRect());
  const bool is_hot = canvas.IsScreen() && index == list_.GetHotIndex();
  // On the screen, ReportSelection can take over the marking of a selected row, which is then
  // drawn plain. A hot row is marked here in any case and is not offered to it.
  const bool is_marked = is_hot || (list_.IsSelected(index) && !(canvas.IsScreen() && ReportSelection(rect)));
  const auto clip = canvas.Clip(rect);
  if (is_marked) canvas.FillRect(rect, is_hot ? kHotRow : kSelectedRow);
  canvas.alpha = is_marked ? kRowTextAlpha : GetTransparency();
  canvas.Text(list_.GetItemRuns(index), *GetFontMap(), is_marked ? pdf::GrayColor(0) : GetTextColor());
  // Back to opaque, or the next row's fill would inherit this row's alpha.
  canvas.alpha = UINT8_MAX;
}

void CPWL_ListBox::Draw(pdf::Canvas& canvas) {
  CPWL_Wnd::Draw(canvas);
  const CJXQ_FloatRect window = GetWindowRect();
  const bool is_themed = IsThemed(canvas);
  if (is_themed) {
    canvas.FillRect(FloatRectDeflatedCopy(window, 0.75f), pdf::GrayColor(1));
    DrawBoundsHint(canvas, window);
  }
  DrawFieldHighlight(canvas);
  const int count = list_.GetItemCount();
  if (count == 0 || !GetFontMap()) return;
  const CJXQ_FloatRect& view = list_.GetViewRect();
  // Starts at the row that crosses the view's top and stops at the first one wholly below its
  // bottom, so the cost depends on the rows in view and not on the length of the list.
  for (int i = list_.HitTest({view.left, view.top}); i < count && list_.GetItemRect(i).top >= view.bottom;
       ++i) {
    DrawItem(canvas, i);
  }
  // The rows may have covered the border.
  if (is_themed) {
    DrawStateBorder(canvas);
  } else if (HasFlag(PWL_STYLE_BORDER)) {
    DrawBorder(canvas, window, GetBorder());
  }
}
