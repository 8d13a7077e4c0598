/*
 * Stacks rows of text, tracks which are selected, and converts between points, rows and scroll
 * positions. Row tops are distances down from the start of the content, while rectangles use
 * coordinates that grow upward; GetItemRect and HitTest convert between the two. Pointer, movement
 * and typing methods find a row, change the selection, then set the caret and scroll the row into
 * view. Listeners hear of changes through Notify. `text_` is one scratch layout, refilled for each
 * row that is measured or drawn, so its content must not be relied on between calls.
 */
#include "pdf/form/controls/option_list.h"

#include <algorithm>
#include <cmath>

#include "base/text/unicode_properties.h"
#include "base/utf8.h"

namespace {

constexpr float kListTolerance = 0.0001f;

std::u16string LowerCaseOf(char32_t character) {
  std::u16string units;
  base::AppendUtf16CodePoint(units, character);
  std::ranges::transform(units, units.begin(), base::ToLowerCase);
  return units;
}

// `lower_case` must already be in lower case, as only `text` is converted for the comparison.
bool BeginsWith(std::u16string_view text, std::u16string_view lower_case) {
  return text.size() >= lower_case.size() &&
         std::ranges::equal(text.substr(0, lower_case.size()), lower_case, {}, base::ToLowerCase);
}

}  // namespace

template <class Call>
void CJXQ_ListCtrl::Notify(Call call) {
  // A change that a listener makes during a call takes effect but is not announced, which stops
  // endless recursion between list and listener.
  if (!listener_ || is_notifying_) return;
  is_notifying_ = true;
  call(*listener_);
  is_notifying_ = false;
}

// A negative index stands for the whole view.
void CJXQ_ListCtrl::InvalidateItem(int index) {
  CJXQ_FloatRect rect = view_;
  if (index >= 0) {
    rect = GetItemRect(index);
    rect.Inflate(1, 1);
  }
  Notify([&](IJXQ_List_Notify& listener) { listener.RectInvalidated(rect); });
}

// ---- Rows ----

void CJXQ_ListCtrl::SetFontMap(IJXQ_Edit_FontMap* fonts) {
  fonts_ = fonts;
  provider_ = fonts ? std::make_unique<CJXQ_Edit_Provider>(*fonts) : nullptr;
  text_.SetProvider(provider_.get());
  // Rows already present keep their heights until SetFontSize measures them again.
  heights_.clear();
}

void CJXQ_ListCtrl::SetFontSize(float size) {
  text_.SetFontSize(size);
  // The cache is keyed by font alone, so heights of the old size must go before the rows are
  // measured.
  heights_.clear();
  for (Row& row : rows_) row.height = MeasureHeight(row.text);
  Relayout(0);
}

// Only the fonts of its characters make a row higher than others, and nearly all have but one.
float CJXQ_ListCtrl::MeasureHeight(const std::u16string& text) {
  if (!provider_) return 0;
  int font = provider_->GetDefaultFontIndex();
  const auto shows_all = [&](int index) {
    return std::ranges::all_of(text, [&](char16_t unit) {
      return unit < 0x250 && provider_->GetWordFontIndex(unit, pdf::FontCharset::kDefault, index) == index;
    });
  };
  // True if the default font shows the whole text, as it does for an empty one. Such rows share
  // one height, so only the first of them is laid out.
  const bool is_plain = shows_all(font);
  if (is_plain) {
    if (const auto known = heights_.find(font); known != heights_.end()) return known->second;
  }
  text_.Initialize();
  // A space stands in for empty text, so that an empty option still gets the height of a line.
  text_.SetText(text.empty() ? std::u16string_view(u" ") : std::u16string_view(text));
  const float height = text_.RearrangeAll().Height();
  if (is_plain) heights_[font] = height;
  return height;
}

void CJXQ_ListCtrl::AddItem(std::u16string_view text) {
  Row row{.text = std::u16string(text)};
  row.height = MeasureHeight(row.text);
  rows_.push_back(std::move(row));
  Relayout(rows_.size() - 1);
}

void CJXQ_ListCtrl::RemoveAll() {
  rows_.clear();
  selected_ = caret_ = hot_ = -1;
  anchor_ = 0;
  scrolled_ = 0;
  Relayout(0);
  InvalidateItem(-1);
}

// Rows before `from` must already be in place. Heights of 12, 12 and 15 give tops of 0, 12 and 24.
// With `from` equal to the number of rows nothing moves, but the listener still learns of the new
// scroll range; SetViewRect relies on this.
void CJXQ_ListCtrl::Relayout(size_t from) {
  for (size_t i = from; i < rows_.size(); ++i) {
    rows_[i].top = i == 0 ? 0 : rows_[i - 1].top + rows_[i - 1].height;
  }
  Notify([](IJXQ_List_Notify& listener) { listener.ScrollInfoYChanged(); });
}

void CJXQ_ListCtrl::SetViewRect(const CJXQ_FloatRect& rect) {
  // An unchanged rectangle must not reach the reset below, which would scroll the list back to its
  // start.
  if (rect == view_) return;
  view_ = rect;
  scrolled_ = 0;
  text_.SetPlateRect({0, rect.Width(), 0, 0});
  Relayout(rows_.size());
  InvalidateItem(-1);
}

CJXQ_FloatRect CJXQ_ListCtrl::GetItemRect(int index) const {
  if (!IsValidIndex(index)) return {};
  // With the view's top at 100, a row top of 24 and 10 scrolled, the row begins at 100 - 24 + 10 =
  // 86; a height of 15 puts its bottom at 71.
  const float top = view_.top - rows_[index].top + scrolled_;
  return {view_.left, view_.right, top - rows_[index].height, top};
}

CJXQ_FloatRect CJXQ_ListCtrl::GetContentExtent() const {
  const float top = view_.top + scrolled_;
  return {view_.left, view_.right, top - GetContentHeight(), top};
}

std::vector<pdf::TextRun> CJXQ_ListCtrl::GetItemRuns(int index) {
  if (!fonts_ || !IsValidIndex(index)) return {};
  text_.Initialize();
  text_.SetText(rows_[index].text);
  text_.RearrangeAll();
  const CJXQ_FloatRect rect = GetItemRect(index);
  return pdf::GetTextRuns(text_, *fonts_, {.offset = {rect.left, rect.top}});
}

// ---- Selection ----

void CJXQ_ListCtrl::SetSelected(int index, bool selected) {
  // Callers rely on bad indices being ignored: SelectOnly may pass -1 for the old row, and
  // DeselectAll on an empty list passes 0 and -1.
  if (!IsValidIndex(index) || rows_[index].is_selected == selected) return;
  rows_[index].is_selected = selected;
  // A hot row is painted as hot even when selected, so the mark has to go for the new state to
  // show.
  if (hot_ == index) hot_ = -1;
  InvalidateItem(index);
}

void CJXQ_ListCtrl::SelectRange(int a, int b, bool selected) {
  for (int i = std::min(a, b); i <= std::max(a, b); ++i) SetSelected(i, selected);
}

void CJXQ_ListCtrl::DeselectAll() { SelectRange(0, GetItemCount() - 1, false); }

void CJXQ_ListCtrl::SelectOnly(int index) {
  if (!IsValidIndex(index)) return;
  if (hot_ == index) hot_ = -1;
  if (index == selected_) return;
  SetSelected(selected_, false);
  SetSelected(index, true);
  selected_ = index;
}

void CJXQ_ListCtrl::SelectItem(int index) { is_multiple_ ? SetSelected(index, true) : SelectOnly(index); }

void CJXQ_ListCtrl::ClearSelection() {
  DeselectAll();
  // Without this, SelectOnly would take the same row for already selected and return early, and a
  // refused choice could not be restored.
  selected_ = -1;
}

int CJXQ_ListCtrl::GetFirstSelectedIndex() const {
  const auto first = std::ranges::find(rows_, true, &Row::is_selected);
  return first == rows_.end() ? -1 : static_cast<int>(first - rows_.begin());
}

void CJXQ_ListCtrl::SetCaretIndex(int index) {
  if (!is_multiple_ || !IsValidIndex(index)) return;
  const int before = std::exchange(caret_, index);
  if (before >= 0) InvalidateItem(before);
  InvalidateItem(index);
}

void CJXQ_ListCtrl::SetHotItem(int index) {
  if (index != hot_ && index >= -1 && index < GetItemCount()) {
    hot_ = index;
    if (hot_ >= 0 && !IsWhollyVisible(hot_)) ScrollIntoView(hot_);
    // The whole view, since the row that was hot before needs repainting too.
    InvalidateItem(-1);
  }
}

std::u16string CJXQ_ListCtrl::GetCurrentText() const {
  return IsValidIndex(Current()) ? rows_[Current()].text : std::u16string();
}

std::vector<CJXQ_WideString> CJXQ_ListCtrl::GetAllTexts() const {
  std::vector<CJXQ_WideString> texts;
  for (const Row& row : rows_) {
    // Empty texts are left out, so positions in the result need not match row indices.
    if (!row.text.empty()) texts.emplace_back(row.text);
  }
  return texts;
}

// ---- Scrolling ----

void CJXQ_ListCtrl::SetScrollOrigin(float y) {
  const float most = std::max(GetContentHeight() - view_.Height(), 0.0f);
  // `y` is the unscrolled coordinate to show at the view's top. With the top at 100, a height of
  // 80 and 250 of content, y = 40 scrolls by 60, and y = -100 is cut from 200 to 170.
  const float scrolled = std::clamp(view_.top - y, 0.0f, most);
  // The negated comparison also turns away NaN, which would otherwise be stored as the position.
  if (!(std::abs(scrolled - scrolled_) >= kListTolerance)) return;
  scrolled_ = scrolled;
  InvalidateItem(-1);
  Notify([&](IJXQ_List_Notify& listener) { listener.ScrollPosYChanged(GetScrollOrigin()); });
}

bool CJXQ_ListCtrl::IsWhollyVisible(int index) const {
  const CJXQ_FloatRect rect = GetItemRect(index);
  return rect.bottom >= view_.bottom - kListTolerance && rect.top <= view_.top + kListTolerance;
}

void CJXQ_ListCtrl::ScrollIntoView(int index) {
  if (!IsValidIndex(index)) return;
  const CJXQ_FloatRect rect = GetItemRect(index);
  if (rect.top > view_.top + kListTolerance) {
    ScrollItemToTop(index);
  } else if (rect.bottom < view_.bottom - kListTolerance) {
    // Moves just far enough to put the row's bottom on the view's bottom. With the view from 100
    // down to 20 and a row at 90 of height 15, the origin is 100 - (105 - 80) = 75.
    SetScrollOrigin(view_.top - (rows_[index].top + rows_[index].height - view_.Height()));
  }
}

void CJXQ_ListCtrl::ScrollItemToTop(int index) {
  if (IsValidIndex(index)) SetScrollOrigin(view_.top - rows_[index].top);
}

int CJXQ_ListCtrl::GetTopIndex() const {
  const int index = HitTest({view_.left, view_.top});
  // A row cut off at the top gives way to the next one if that shows completely.
  return !IsWhollyVisible(index) && IsValidIndex(index + 1) && IsWhollyVisible(index + 1) ? index + 1 : index;
}

int CJXQ_ListCtrl::HitTest(CJXQ_PointF point) const {
  const float y = view_.top + scrolled_ - point.y;
  // Finds the first row that starts below the point and steps back by one: with tops of 0, 12 and
  // 24, y = 20 finds row 2 and gives row 1. Points beyond either end give the first or last row.
  // An empty list gives 0, which callers must not take for a valid index.
  const auto below = std::ranges::upper_bound(rows_, y + kListTolerance, {}, &Row::top);
  return std::max(static_cast<int>(below - rows_.begin()) - 1, 0);
}

// ---- Events ----

void CJXQ_ListCtrl::PointerDown(CJXQ_PointF point, bool shift, bool ctrl) {
  const int index = HitTest(point);
  hot_ = index;
  if (!is_multiple_) {
    SelectOnly(index);
  } else if (!ctrl && shift) {
    DeselectAll();
    SelectRange(anchor_, index, true);
  } else {
    // A click with Ctrl flips the row, and a drag that follows gives the same state to the rows it
    // covers.
    last_click_selected_ = !ctrl || !IsSelected(index);
    if (!ctrl) DeselectAll();
    SetSelected(index, last_click_selected_);
    anchor_ = index;
  }
  SetCaretIndex(index);
  ScrollIntoView(index);
}

void CJXQ_ListCtrl::PointerMove(CJXQ_PointF point, bool /*shift*/, bool ctrl) {
  const int index = HitTest(point);
  if (!is_multiple_) {
    SelectOnly(index);
  } else if (ctrl) {
    // Rows that the drag has left again keep the state it gave them.
    SelectRange(anchor_, index, last_click_selected_);
  } else if (index != caret_) {
    DeselectAll();
    SelectRange(anchor_, index, true);
  }
  SetCaretIndex(index);
  ScrollIntoView(index);
}

void CJXQ_ListCtrl::MoveTo(int index, bool shift, bool ctrl) {
  if (!IsValidIndex(index)) return;
  if (!is_multiple_) {
    // With several selections allowed, Ctrl moves only the caret. Shift keeps the anchor, so from
    // anchor 2 a move to 5 selects rows 2 to 5.
    SelectOnly(index);
  } else if (!ctrl) {
    DeselectAll();
    if (!shift) anchor_ = index;
    SelectRange(anchor_, index, true);
  }
  SetCaretIndex(index);
  ScrollIntoView(index);
}

// Begins after `index` and wraps round, reaching `index` itself last; -1 begins at row 0.
int CJXQ_ListCtrl::FindNextByInitial(int index, char32_t character) const {
  const std::u16string initial = LowerCaseOf(character);
  int candidate = index;
  for (int i = 0; i < GetItemCount(); ++i) {
    candidate = candidate + 1 < GetItemCount() ? candidate + 1 : 0;
    if (BeginsWith(rows_[candidate].text, initial)) return candidate;
  }
  return index;
}

int CJXQ_ListCtrl::FindTyped(int start) const {
  for (int i = 0; i < GetItemCount(); ++i) {
    // Begins at the current row, which may still match the longer text.
    const int candidate = (std::max(start, 0) + i) % GetItemCount();
    if (BeginsWith(rows_[candidate].text, typed_.letters)) return candidate;
  }
  return -1;
}

// Letters add up to a prefix while the selection stays on the row they found; if no row fits, the
// last letter starts afresh. With "Beige", "Black" and "Brown" and nothing selected, "b" finds
// Beige and a following "r" finds Brown, whereas a second "b" moves on to Black.
bool CJXQ_ListCtrl::TypeAhead(char32_t character, bool shift, bool ctrl) {
  const auto last =
      std::find_if(rows_.rbegin(), rows_.rend(), [](const Row& row) { return row.is_selected; });
  // The last selected row, or -1 if there is none.
  const int start = static_cast<int>(rows_.rend() - last) - 1;
  if (start != typed_.row) typed_.letters.clear();
  const bool goes_on = !typed_.letters.empty();
  typed_.letters += LowerCaseOf(character);
  int target = goes_on ? FindTyped(start) : -1;
  if (target < 0) {
    typed_.letters = LowerCaseOf(character);
    target = FindNextByInitial(start, character);
  }
  typed_.row = target;
  if (target == start) return false;
  MoveTo(target, shift, ctrl);
  return true;
}
