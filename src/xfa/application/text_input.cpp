/*
 * Edits the text of one field with caret, selection and undo. Typing, inserting and deleting go
 * through Replace, which records a step and then calls Write; Undo and Redo call Write directly,
 * so they record none. Places are indexes of UTF-16 units, and single steps of the caret keep
 * surrogate pairs whole.
 */
#include "xfa/application/text_input.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/form/controls/keys.h"

namespace xfa {
namespace {

constexpr size_t kNoSelection = CJXQ_WideString::npos;

// Second halves run from DC00 to DFFF, so the upper six bits decide: DE00 & FC00 is DC00.
bool IsSecondHalf(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

}  // namespace

// With "a" and a pair after it, the text has 3 units: from 3 the step first gives 2, a second
// half, and so ends at 1.
size_t TextInput::Before(size_t place) const {
  if (place == 0) return 0;
  --place;
  return place > 0 && IsSecondHalf(text_[place]) ? place - 1 : place;
}

size_t TextInput::Behind(size_t place) const {
  if (place >= text_.size()) return text_.size();
  ++place;
  return place < text_.size() && IsSecondHalf(text_[place]) ? place + 1 : place;
}

void TextInput::Write(size_t from, size_t length, CJXQ_WideView with) {
  text_.replace(from, length, with);
  caret_ = from + with.size();
  anchor_ = kNoSelection;
}

void TextInput::Replace(size_t from, size_t to, std::u16string_view with) {
  // Cuts off undone steps, as they no longer fit the text. With three steps and one undone, done_
  // is 2: two stay, the new one becomes the third, and done_ is 3 again.
  steps_.resize(done_++);
  steps_.push_back({.place = from,
                    .before = CJXQ_WideString(CJXQ_WideView(text_).substr(from, to - from)),
                    .after = CJXQ_WideString(with)});
  Write(from, to - from, with);
}

bool TextInput::Undo() {
  if (!CanUndo()) return false;
  // The text now holds `after` at that place, so its length is what gets replaced. If "x" was
  // typed over "abc" at 2, one unit gives way to "abc" and the caret goes to 5.
  const Step& step = steps_[--done_];
  Write(step.place, step.after.size(), step.before);
  return true;
}

bool TextInput::Redo() {
  if (!CanRedo()) return false;
  const Step& step = steps_[done_++];
  Write(step.place, step.before.size(), step.after);
  return true;
}

bool TextInput::DropSelection() {
  if (anchor_ == kNoSelection || anchor_ == caret_) return false;
  Replace(std::min(anchor_, caret_), std::max(anchor_, caret_), {});
  return true;
}

bool TextInput::Type(char32_t character) {
  if (character == pdf::key::kBackSpace) {
    if (DropSelection()) return true;
    if (caret_ == 0) return false;
    Replace(Before(caret_), caret_, {});
    return true;
  }
  if (character == '\r') character = '\n';
  // A line break needs a field with lines; other control characters, such as tabs, are refused.
  if (character == '\n' ? !has_lines_ : character < ' ') return false;
  std::u16string units;
  if (character > 0xFFFF) {
    // U+1F600 less 0x10000 is 0xF600; its upper bits give D83D, the lower ten DE00.
    units += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
    units += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
  } else {
    units += static_cast<char16_t>(character);
  }
  Insert(units);
  return true;
}

void TextInput::Insert(std::u16string_view text) {
  const size_t begin = std::min(GetAnchor(), caret_), end = std::max(GetAnchor(), caret_);
  // Nothing put in place of nothing would leave an undo step without effect.
  if (begin != end || !text.empty()) Replace(begin, end, text);
}

CJXQ_WideString TextInput::GetSelectedText() const {
  const size_t begin = std::min(GetAnchor(), caret_), end = std::max(GetAnchor(), caret_);
  return CJXQ_WideString(CJXQ_WideView(text_).substr(begin, end - begin));
}

void TextInput::SelectWord() {
  // Spaces and control characters part words; punctuation belongs to them. In "one two" with the
  // caret at 5, 4 to 7 is selected.
  const auto is_in_word = [&](size_t place) { return text_[place] > u' '; };
  anchor_ = caret_;
  while (anchor_ > 0 && is_in_word(anchor_ - 1)) --anchor_;
  while (caret_ < text_.size() && is_in_word(caret_)) ++caret_;
}

void TextInput::MoveTo(size_t place, bool selects) {
  if (!selects) anchor_ = kNoSelection;
  // Must come before the caret moves, as the selection starts where the caret was.
  if (selects && anchor_ == kNoSelection) anchor_ = caret_;
  caret_ = std::min(place, text_.size());
}

bool TextInput::Press(int key, bool with_shift, bool with_ctrl) {
  const auto move_to = [&](size_t place) {
    MoveTo(place, with_shift);
    return true;
  };
  switch (key) {
    case pdf::key::kLeft:
      return move_to(Before(caret_));
    case pdf::key::kRight:
      return move_to(Behind(caret_));
    case pdf::key::kHome:
      return move_to(0);
    case pdf::key::kEnd:
      return move_to(text_.size());
    case pdf::key::kDelete:
      // At the end of the text nothing is deleted, yet the key still counts as handled.
      if (!DropSelection() && caret_ < text_.size()) Replace(caret_, Behind(caret_), {});
      return true;
    case 'A':
      if (with_ctrl) SelectAll();
      return with_ctrl;
    default:
      return false;
  }
}

}  // namespace xfa
