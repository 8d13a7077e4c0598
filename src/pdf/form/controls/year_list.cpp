/*
 * A drop-down list over a run of whole numbers, whose rows are computed from the first value and
 * the scroll offset instead of being stored. OnPointer sends presses to Press, which opens,
 * scrolls, starts a drag or chooses, and moves to MoveTo, which drags the thumb or follows the
 * hovered row. Every change of offset goes through ScrollTo, which keeps it in range. SetValues
 * has to come before SelectValue, which computes with its numbers. All places are measured from
 * the window's box, with y counting upwards and the rows hanging below it.
 */
#include "pdf/form/controls/year_list.h"

#include <algorithm>
#include <cmath>

#include "pdf/form/controls/painter.h"

namespace {

constexpr float kListTextSize = 9.8f;
constexpr float kListRowHeight = 10.5f;
constexpr float kListTextLeft = 5.6f;

}  // namespace

std::u16string CPWL_DropList::TextOf(int value) const {
  // Digits and the minus sign are ASCII, so each char widens to one UTF-16 unit.
  const std::string digits = std::to_string(value);
  return std::u16string(digits.begin(), digits.end()) + suffix_;
}

void CPWL_DropList::SetValues(int first, int last, int rows, std::u16string_view suffix) {
  // The chosen value and the offset stay as they were; a SelectValue afterwards sets them for the
  // new range.
  first_ = first;
  last_ = last;
  rows_ = rows;
  suffix_ = suffix;
}

void CPWL_DropList::SelectValue(int value) {
  value_ = value;
  // Brings the value near the middle of the rows. With first 1900 and 10 rows, 2024 gives 2024 -
  // 1900 - 5 = 119, so it stands in the sixth row. Near the start, 1903 gives -2, which ScrollTo
  // raises to 0.
  ScrollTo(value - first_ - rows_ / 2);
  InvalidateRect();
}

void CPWL_DropList::ScrollTo(int offset) {
  // LastOffset is negative when there are fewer values than rows. The inner max keeps the upper
  // bound from falling below the lower one, which std::clamp does not allow.
  offset = std::clamp(offset, 0, std::max(LastOffset(), 0));
  if (offset == offset_) return;
  offset_ = offset;
  const CJXQ_FloatRect rows = RowsRect();
  InvalidateRect(&rows);
}

// ---- Places ----

CJXQ_FloatRect CPWL_DropList::RowsRect() const {
  const CJXQ_FloatRect box = GetWindowRect();
  // The top of the rows is the bottom of the box; ten rows reach 105 units down. This holds for a
  // closed list too, so callers check open_ themselves.
  return {box.left, box.right, box.bottom - kListRowHeight * static_cast<float>(rows_), box.bottom};
}

CJXQ_FloatRect CPWL_DropList::RowRect(int row) const {
  // Rows are counted from the top of what shows, so row 0 holds the value first_ + offset_.
  CJXQ_FloatRect rect = RowsRect();
  rect.top -= kListRowHeight * static_cast<float>(row);
  rect.bottom = rect.top - kListRowHeight;
  return rect;
}

int CPWL_DropList::ItemAtPoint(CJXQ_PointF point) const {
  const CJXQ_FloatRect rows = RowsRect();
  if (!rows.ContainsPoint(point.x, point.y)) return -1;
  // A point 25 units below the top gives 2.38 and so row 2. On the very bottom edge the division
  // yields rows_, which is no row, hence the test that follows.
  const int row = static_cast<int>((rows.top - point.y) / kListRowHeight);
  return row < rows_ ? row : -1;
}

bool CPWL_DropList::TakesPoint(CJXQ_PointF point) const {
  return HitTestWindow(point) || (open_ && RowsRect().ContainsPoint(point.x, point.y));
}

CJXQ_FloatRect CPWL_DropList::TrackRect() const {
  constexpr float kWidth = 4, kMargin = 0.5f;
  // When all values fit there is no track. ThumbRect, Press and Draw take the empty rectangle as
  // "no scroll bar", and ThumbRect is thereby kept from dividing by a LastOffset of zero.
  if (LastOffset() <= 0) return {};
  const CJXQ_FloatRect rows = RowsRect();
  return {rows.right - kMargin - kWidth, rows.right - kMargin, rows.bottom + kMargin, rows.top - kMargin};
}

CJXQ_FloatRect CPWL_DropList::ThumbRect() const {
  CJXQ_FloatRect thumb = TrackRect();
  if (thumb.IsEmpty()) return thumb;
  const float track = thumb.Height();
  // The thumb takes the share of values that show, but at least one unit. With 300 values, 10 rows
  // and a track of 104 it is about 3.47 high.
  const float height =
      std::clamp(track * static_cast<float>(rows_) / static_cast<float>(last_ - first_ + 1), 1.0f, track);
  // The offset is measured against the whole track, so near the end the thumb would stick out
  // below. In the same example offset 145 of 290 moves it by 52, while offset 290 would give 104
  // and is held at 100.53.
  thumb.top -=
      std::min(track * static_cast<float>(offset_) / static_cast<float>(LastOffset()), track - height);
  thumb.bottom = thumb.top - height;
  return thumb;
}

// ---- Events ----

void CPWL_DropList::SetOpen(bool open) {
  if (open == open_) return;
  open_ = open;
  // Hover and drag belong to one opening and must not carry over into the next.
  hot_row_ = -1;
  dragging_ = false;
  InvalidateRect();
  // The rows lie outside the window's own rectangle, so repainting the window alone would leave
  // them on the page after closing.
  const CJXQ_FloatRect rows = RowsRect();
  InvalidateRect(&rows);
}

bool CPWL_DropList::OnPointer(const PointerEvent& event) {
  switch (event.kind) {
    case PointerKind::LeftDown:
      return Press(event.point);
    case PointerKind::LeftUp:
      // A release counts as used only if it ended a drag.
      return std::exchange(dragging_, false);
    case PointerKind::Move:
      if (open_) MoveTo(event.point);
      return open_;
    case PointerKind::Wheel:
      // One row for each wheel event, however far the wheel turned; turning it up leads to smaller
      // values.
      if (open_) ScrollTo(offset_ + (event.wheel > 0 ? -1 : 1));
      return open_;
    default:
      return CPWL_Wnd::OnPointer(event);
  }
}

bool CPWL_DropList::Press(CJXQ_PointF point) {
  // The order of the tests matters: the box works in either state, and the track lies over the
  // right end of the rows, so it must be tried before them. Any other press on an open list closes
  // it, even one that hits no row.
  if (HitTestWindow(point)) {
    SetOpen(!open_);
    return true;
  }
  if (!open_) return false;
  if (const CJXQ_FloatRect thumb = ThumbRect(); TrackRect().ContainsPoint(point.x, point.y)) {
    if (thumb.ContainsPoint(point.x, point.y)) {
      dragging_ = true;
      drag_offset_ = thumb.top - point.y;
    } else {
      // A press on the track beside the thumb turns a full page, towards the side of the press.
      ScrollTo(offset_ + (point.y > thumb.top ? -rows_ : rows_));
    }
    return true;
  }
  const int row = ItemAtPoint(point);
  if (row >= 0) value_ = first_ + offset_ + row;
  SetOpen(false);
  // The parent is told last, with the value set and the list closed, so its handler finds the
  // final state and may open or refill the list again. Choosing the same value once more is
  // reported as well.
  if (row >= 0) GetParentWindow()->OnItemChosen(*this);
  return true;
}

void CPWL_DropList::MoveTo(CJXQ_PointF point) {
  if (dragging_) {
    const CJXQ_FloatRect track = TrackRect();
    // The way the thumb can travel. The lower bound avoids a division by zero when the thumb fills
    // the track.
    const float room = std::max(track.Height() - ThumbRect().Height(), 0.001f);
    // Subtracting drag_offset_ keeps the thumb under the spot where it was grasped. With 100.53
    // units of room, a thumb top 50.27 below the track's top gives a share of 0.5 and, of 290,
    // offset 145.
    const float share = std::clamp((track.top - point.y - drag_offset_) / room, 0.0f, 1.0f);
    ScrollTo(static_cast<int>(std::lround(share * static_cast<float>(LastOffset()))));
  } else if (const int row = ItemAtPoint(point); row != hot_row_) {
    // Leaving the rows gives -1, which differs from the last row and so clears the highlight too.
    hot_row_ = row;
    const CJXQ_FloatRect rows = RowsRect();
    InvalidateRect(&rows);
  }
}

// ---- Looks ----

void CPWL_DropList::Draw(pdf::Canvas& canvas) {
  constexpr pdf::DeviceColor kLine = pdf::ColorFromRgb(0xCCCCCC);
  constexpr pdf::Corners kCorners{.radius = 4};
  constexpr float kArrowRight = 10, kArrowWidth = 2.1f, kArrowHeight = 1.05f;
  const CJXQ_FloatRect box = GetWindowRect();
  const pdf::DeviceColor black = pdf::GrayColor(0);
  pdf::FillRoundedRect(canvas, box, pdf::GrayColor(1), kCorners);
  pdf::StrokeRoundedRect(canvas, box, kLine, kCorners);
  const float baseline = box.Center().y - kListTextSize * 0.35f;
  captions_.Draw(canvas, TextOf(value_), {box.left + kListTextLeft, baseline}, kListTextSize, black);
  const CJXQ_PointF arrow{box.right - kArrowRight, box.Center().y};
  // The sign turns the triangle over: it points down while the list is closed and up while it is
  // open.
  const float tip = open_ ? kArrowHeight : -kArrowHeight;
  pdf::FillPolygon(canvas,
                   std::array{arrow + CJXQ_PointF{-kArrowWidth, -tip}, arrow + CJXQ_PointF{kArrowWidth, -tip},
                              arrow + CJXQ_PointF{0, tip}},
                   pdf::ColorFromRgb(0x666666));
  if (!open_) return;
  for (int row = 0; row < rows_; ++row) {
    const int value = first_ + offset_ + row;
    const CJXQ_FloatRect rect = RowRect(row);
    // The chosen value keeps its colour even under the pointer.
    canvas.FillRect(rect, value == value_   ? pdf::ColorFromRgb(0xE3F2FD)
                          : row == hot_row_ ? pdf::ColorFromRgb(0xE0E0E0)
                                            : pdf::GrayColor(1));
    captions_.Draw(canvas, TextOf(value), {rect.left + kListTextLeft, rect.bottom + 2}, kListTextSize, black);
  }
  // Frame and thumb come after the rows, whose fills would cover them.
  pdf::StrokeRect(canvas, RowsRect(), kLine, 0.5f);
  if (const CJXQ_FloatRect thumb = ThumbRect(); !thumb.IsEmpty()) {
    pdf::FillRoundedRect(canvas, thumb, kLine, {.radius = 1});
  }
}
