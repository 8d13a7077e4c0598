// What the owner is told to show: scroll bars, caret, and what to repaint.

#include <algorithm>
#include <cmath>

#include "pdf/edit/edit.h"
#include "pdf/edit/font_fitting.h"

namespace {

// Coordinates closer than this count as equal, so that rounding in float sums causes neither a
// scroll nor a report.
constexpr float kSamePoint = 0.0001f;

bool IsBeyond(float value, float limit) { return value - limit > kSamePoint; }

}  // namespace

// ---- Coordinates ----

CJXQ_PointF CJXQ_Edit::ScrollOffset() const {
  // Subtracting this offset takes a point of the text to where it is shown. With plate.left at 10
  // and scroll_.x at 30 the offset is 20, so text at x 50 appears at x 30. y grows upwards, and
  // scroll_.y is the height in the text that stands at the plate's top edge.
  const CJXQ_FloatRect& plate = text_.GetPlateRect();
  return {scroll_.x - plate.left, scroll_.y + text_.GetRoomAbove(vertical_alignment_) - plate.top};
}

CJXQ_FloatRect CJXQ_Edit::TextToEditRect(CJXQ_FloatRect rect) const {
  const CJXQ_PointF offset = ScrollOffset();
  rect.Translate(-offset.x, -offset.y);
  return rect;
}

CJXQ_FloatRect CJXQ_Edit::GetContentRect() const { return TextToEditRect(text_.GetContentRect()); }

CJXQPVT_WordRange CJXQ_Edit::GetVisibleWordRange() const {
  // Text that may overflow is shown outside the plate too, so the plate can't narrow the range.
  if (overflow_enabled_ || !IsReady()) return GetWholeWordRange();
  const CJXQ_FloatRect& plate = text_.GetPlateRect();
  Range range{SearchWordPlace({plate.left, plate.top}), SearchWordPlace({plate.right, plate.bottom})};
  range.Normalize();
  return range;
}

// ---- Reports ----

template <class Call>
void CJXQ_Edit::Notify(Call call) {
  // A call from the owner back into the edit finds is_reporting_ set, so its own reports are
  // dropped, not queued. This keeps a callback that scrolls or repaints from recursing without
  // end.
  if (!refresh_enabled_ || !notify_ || is_reporting_) return;
  is_reporting_ = true;
  call(*notify_);
  is_reporting_ = false;
}

void CJXQ_Edit::UpdateScrollInfo() {
  if (!IsReady()) return;
  const CJXQ_FloatRect plate = text_.GetPlateRect(), content = text_.GetContentRect();
  // Besides both extents, the owner gets a third of the plate's size and the whole of it: 100 and
  // 300 for a plate from 0 to 300. The vertical call passes bottom before top, which keeps the
  // size positive.
  const auto range = [&](float plate_begin, float plate_end, float content_begin, float content_end) {
    const float size = plate_end - plate_begin;
    return pdf::ScrollRange{plate_begin, plate_end, content_begin,    content_end,
                            size / 3,    size,      content.IsEmpty()};
  };
  Notify([&](IJXQ_Edit_Notify& owner) {
    owner.OnHorzScrollRange(range(plate.left, plate.right, content.left, content.right));
    owner.OnVertScrollRange(range(plate.bottom, plate.top, content.bottom, content.top));
  });
  Notify([&](IJXQ_Edit_Notify& owner) { owner.OnContentRect(content); });
}

// Repaints the lines that were visible and those that are now, each once.
void CJXQ_Edit::Refresh() {
  if (!reports_rects_ || !IsReady()) return;
  // The old rects are taken out first, because shown_lines_ is filled anew below while the old
  // ones are still needed for comparison.
  const std::vector<CJXQ_FloatRect> old_lines = std::exchange(shown_lines_, {});
  const Range visible = GetVisibleWordRange();
  auto it = text_.GetIterator();
  // Starts at the head of the line, so that a first line that is visible in part is repainted
  // whole.
  it.SetAt(text_.GetLineBeginPlace(visible.begin));
  do {
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    if (!line || line->line_place.section > visible.end.section ||
        (line->line_place.section == visible.end.section && line->line_place.line > visible.end.line)) {
      break;
    }
    // Kept in shown coordinates, not those of the text: after a scroll the same line has another
    // rect, and both its old and its new position get repainted.
    shown_lines_.push_back(
        TextToEditRect({line->x, line->x + line->width, line->y + line->descent, line->y + line->ascent}));
  } while (it.NextLine());

  // Lines go from top to bottom, so that only those at the same height need be compared.
  const auto is_covered = [](const std::vector<CJXQ_FloatRect>& lines, const CJXQ_FloatRect& rect) {
    // Lines whose bottom is above that of rect can't contain it and are skipped. For a rect from
    // 80 to 90 and lines with bottoms at 100, 80 and 60, the search starts at the second and ends
    // at the third if its top is below 90.
    auto line = std::ranges::partition_point(
        lines, [&](const CJXQ_FloatRect& candidate) { return candidate.bottom > rect.bottom; });
    for (; line != lines.end() && line->top >= rect.top; ++line) {
      if (line->ContainsRect(rect)) return true;
    }
    return false;
  };
  // The old rects go in unfiltered, since text that has gone must be wiped even where no line
  // stands now.
  std::vector<CJXQ_FloatRect> repainted = old_lines;
  std::ranges::copy_if(shown_lines_, std::back_inserter(repainted),
                       [&](const CJXQ_FloatRect& line) { return !is_covered(old_lines, line); });
  Notify([&](IJXQ_Edit_Notify& owner) {
    for (const CJXQ_FloatRect& rect : repainted) owner.OnInvalidateRect(rect);
  });
}

void CJXQ_Edit::InvalidateRangeLines(Range range) {
  if (!IsReady()) return;
  text_.UpdateWordPlace(range.begin);
  text_.UpdateWordPlace(range.end);
  const auto is_on_line = [](const Place& a, const Place& b) {
    return a.section == b.section && a.line == b.line;
  };
  auto it = text_.GetIterator();
  it.SetAt(range.begin);
  // range.begin stands in front of the first word, so one step is needed to reach it. With an
  // empty range this step already leads past the end, and nothing is reported.
  bool is_inside = it.NextWord();
  while (is_inside && it.GetAt() <= range.end) {
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    const bool is_partial = is_on_line(it.GetAt(), range.begin) || is_on_line(it.GetAt(), range.end);
    // On a partial line, a place without a word is passed over; this check also guards the use of
    // word below.
    if (line && (word || !is_partial)) {
      const float left = is_partial ? word->x : line->x, width = is_partial ? word->width : line->width;
      const CJXQ_FloatRect rect{left, left + width, line->y + line->descent, line->y + line->ascent};
      Notify([&](IJXQ_Edit_Notify& owner) { owner.OnInvalidateRect(TextToEditRect(rect)); });
    }
    is_inside = is_partial ? it.NextWord() : it.NextLine();
  }
}

// ---- Scrolling ----

void CJXQ_Edit::SetScrollPos(CJXQ_PointF position) {
  SetScrollPosX(position.x);
  SetScrollPosY(position.y);
  // Clamping comes after both axes are set, so a position out of range is applied and reported,
  // then corrected with a second report.
  ClampScrollPos();
  NotifyCaret();
}

void CJXQ_Edit::SetScrollPosX(float x) {
  if (!scroll_enabled_ || !IsReady() || std::abs(scroll_.x - x) < kSamePoint) return;
  // Must be stored before Refresh, which works out the visible lines and their rects from scroll_.
  scroll_.x = x;
  Refresh();
  Notify([&](IJXQ_Edit_Notify& owner) { owner.OnHorzScrollPos(x); });
}

void CJXQ_Edit::SetScrollPosY(float y) {
  if (!scroll_enabled_ || !IsReady() || std::abs(scroll_.y - y) < kSamePoint) return;
  scroll_.y = y;
  Refresh();
  Notify([&](IJXQ_Edit_Notify& owner) { owner.OnVertScrollPos(y); });
}

void CJXQ_Edit::ClampScrollPos() {
  if (!IsReady()) return;
  const CJXQ_FloatRect plate = text_.GetPlateRect(), content = text_.GetContentRect();
  // Content narrower than the plate rests at its left edge. Otherwise x stays from content.left to
  // content.right less the plate's width: for content from 0 to 500 and a width of 200, a position
  // of 350 becomes 300.
  if (plate.Width() > content.Width()) {
    SetScrollPosX(plate.left);
  } else if (IsBeyond(content.left, scroll_.x)) {
    SetScrollPosX(content.left);
  } else if (IsBeyond(scroll_.x, content.right - plate.Width())) {
    SetScrollPosX(content.right - plate.Width());
  }
  // As scroll_.y belongs to the plate's top edge, its lowest value is one plate height above the
  // content's bottom. Content from -400 to 0 in a plate 100 high allows -300 to 0.
  if (plate.Height() > content.Height()) {
    SetScrollPosY(plate.top);
  } else if (IsBeyond(content.bottom + plate.Height(), scroll_.y)) {
    SetScrollPosY(content.bottom + plate.Height());
  } else if (IsBeyond(scroll_.y, content.top)) {
    SetScrollPosY(content.top);
  }
}

void CJXQ_Edit::ScrollToCaret() {
  ClampScrollPos();
  if (!IsReady()) return;
  const CJXQ_FloatRect plate = text_.GetPlateRect();
  const auto [head, foot] = TextCaretLine();
  // Worked out after the clamping above, which may have moved the text.
  const CJXQ_PointF shown_head = TextToEditPoint(head), shown_foot = TextToEditPoint(foot);
  if (plate.Width() > kSamePoint) {
    if (!IsBeyond(shown_head.x, plate.left)) {
      SetScrollPosX(head.x);
    } else if (IsBeyond(shown_head.x, plate.right)) {
      SetScrollPosX(head.x - plate.Width());
    }
  }
  if (plate.Height() > kSamePoint) {
    if (!IsBeyond(shown_foot.y, plate.bottom)) {
      // A caret taller than the plate, reaching past both edges, stays where it is. Otherwise the
      // foot comes to the bottom edge: with the foot at -120 and a height of 100, scroll_.y
      // becomes -20.
      if (IsBeyond(plate.top, shown_head.y)) SetScrollPosY(foot.y + plate.Height());
    } else if (IsBeyond(shown_head.y, plate.top)) {
      SetScrollPosY(head.y);
    }
  }
}

// ---- The caret ----

// Behind a word that runs to the left, the caret stands at its left edge.
CJXQ_Edit::CaretLine CJXQ_Edit::TextCaretLine(CJXQ_PointF* anchor) {
  CJXQ_PointF ignored;
  CJXQ_PointF& at = anchor ? *anchor : ignored;
  auto it = text_.GetIterator();
  it.SetAt(caret_);
  if (const auto word = it.GetWord()) {
    const float x = word->right_to_left ? word->x : word->x + word->width;
    at = {x, word->y};
    return {{x, word->y + word->ascent}, {x, word->y + word->descent}};
  }
  const std::optional<CJXQPVT_Line> line = it.GetLine();
  if (!line) return {};
  // No word is in front of the caret, so it takes its place and height from the next word, if that
  // is on the same line.
  const bool has_word =
      it.NextWord() && it.GetAt().section == caret_.section && it.GetAt().line == caret_.line;
  if (const auto word = has_word ? it.GetWord() : std::nullopt) {
    const float x = word->right_to_left ? word->x + word->width : word->x;
    at = {x, word->y + word->ascent};
    return {{x, word->y + word->ascent}, {x, word->y + word->descent}};
  }
  at = {line->x, line->y};
  return {{line->x, line->y + line->ascent}, {line->x, line->y + line->descent}};
}

CJXQ_Edit::CaretLine CJXQ_Edit::GetCaretLine() {
  const CaretLine line = TextCaretLine();
  return {TextToEditPoint(line.head), TextToEditPoint(line.foot)};
}

void CJXQ_Edit::UpdateCaretAnchor() {
  if (IsReady()) TextCaretLine(&caret_anchor_);
}

void CJXQ_Edit::NotifyCaret() {
  if (!IsReady()) return;
  const auto [head, foot] = GetCaretLine();
  if (caret_notify_enabled_) {
    Notify([&](IJXQ_Edit_Notify& owner) { owner.OnCaret(!IsSelected(), head, foot, caret_); });
  }
  // Properties are reported just when the caret has changed its place, and for rich text alone.
  if (caret_ == old_caret_ || !text_.IsRichText()) return;
  auto it = text_.GetIterator();
  it.SetAt(caret_);
  const std::optional<CJXQPVT_Section> section = it.GetSection();
  if (!section) return;
  const std::optional<CJXQPVT_Word> word = it.GetWord();
  Notify([&](IJXQ_Edit_Notify& owner) {
    owner.OnCaretProps(section->sec_props, word ? word->props : section->word_props);
  });
}

// ---- After changes ----

void CJXQ_Edit::RelayoutAll() {
  if (!IsReady()) return;
  if (auto_fit_ && typing_look_) {
    pdf::TypesetToFit(text_, largest_fit_);
  } else {
    text_.RearrangeAll();
  }
  // Places and scroll ranges depend on the finished layout, so they come after it.
  UpdatePlaces();
  UpdateScrollInfo();
}

void CJXQ_Edit::ShowChange() {
  // Scrolling comes first, so that the rects and the caret reported below are those of the final
  // position. The layout must be up to date by now.
  ScrollToCaret();
  Refresh();
  UpdateCaretAnchor();
  NotifyCaret();
}

void CJXQ_Edit::Paint() {
  if (!IsReady()) return;
  RelayoutAll();
  ShowChange();
}
