// The caret and the selection.

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/edit.h"
#include "pdf/edit/row_texts.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/edit/text/search_rules.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/wingdings.h"

namespace {

using Place = CJXQPVT_WordPlace;

float GapBehind(const CJXQPVT_Word& word) { return word.props.char_space + word.props.extra_advance; }
// The width of a word includes the gap behind it. With x = 10, width = 8 and a gap of 2, the
// visible sign ends at 16.
float EndOf(const CJXQPVT_Word& word) { return word.x + word.width - GapBehind(word); }

// A line as a double click sees it: "2,829.75", "9:30", "2024-05-12" and "9月24日" are one word each.
struct ClickedLine {
  ClickedLine(CJXQPDF_VariableText& text, const Place& at, IJXQ_Edit_FontMap* font_map)
      : words(pdf::WordsOfLine(text, at)), fonts(font_map) {}

  // Many programs draw accents apart from their letters, before or behind them.
  bool IsAccentOver(size_t letter, size_t accent) const {
    // Callers pass `index - 1` unchecked: for index 0 it wraps to the largest size_t and fails
    // here.
    if (std::max(letter, accent) >= words.size()) return false;
    const CJXQPVT_Word &below = words[letter], &sign = words[accent];
    if (!pdf::IsAccent(sign.character)) return false;
    // The accent's middle decides, so it may stick out on either side: one from 12 to 18 has its
    // middle at 15 and belongs to a letter from 10 to 17.
    const float middle = (sign.x + EndOf(sign)) / 2;
    return base::MajorClassOf(below.code_point) == base::MajorClass::Letter && below.x <= middle &&
           middle < EndOf(below);
  }

  // Text of pages may part words by space alone, or space out all letters.
  bool IsFollowedByGap(size_t index) const {
    constexpr float kGapPerWidth = 0.2f, kWider = 1.5f;
    const auto is_blank = [&](size_t i) { return i >= words.size() || words[i].character == u' '; };
    float gap = GapBehind(words[index]);
    // Behind an accent that follows its letter, the visible gap starts where the letter ends. If
    // the letter ends at 17 and the accent at 16, the gap is 1 smaller.
    if (IsAccentOver(index - 1, index)) gap -= EndOf(words[index - 1]) - EndOf(words[index]);
    // Here the next sign is an accent drawn before its own letter, so the gap ends where that
    // letter starts, not where the accent does.
    if (IsAccentOver(index + 2, index + 1)) gap -= words[index + 1].x - words[index + 2].x;
    if (gap <= kGapPerWidth * words[index].width) return false;
    std::optional<float> beside;
    // The gaps on both sides show how widely the text is spaced. A neighbour that is a blank, lies
    // outside the line or stands before a blank tells nothing and is left out.
    for (const size_t other : {index - 1, index + 1}) {
      if (is_blank(other) || is_blank(other + 1)) continue;
      beside = std::min(beside.value_or(gap), GapBehind(words[other]));
    }
    // In evenly spaced letters with gaps of 3, none exceeds 1.5 * 3 = 4.5, so the word holds
    // together; a gap of 6 among them parts it. Without a neighbour to compare, the share of the
    // width tested above is enough.
    return !beside || gap > kWider * *beside;
  }

  bool IsDigit(size_t index) const {
    return index < words.size() && base::MajorClassOf(words[index].code_point) == base::MajorClass::Number;
  }

  bool IsInWord(size_t index) const {
    if (index >= words.size()) return false;
    const CJXQPVT_Word& word = words[index];
    if (word.props.IsHidden()) return true;  // the word goes on behind it
    if (IsAccentOver(index - 1, index) || IsAccentOver(index + 1, index)) return true;
    constexpr std::u32string_view kSignsInNumbers = U".,:/-'\u2019";
    // A sign counts only between two digits: the colon in "9:30" does, the full stop behind "30."
    // does not.
    if (kSignsInNumbers.find(word.code_point) != kSignsInNumbers.npos)
      return index > 0 && IsDigit(index - 1) && IsDigit(index + 1);
    const base::MajorClass kind = base::MajorClassOf(word.code_point);
    return kind == base::MajorClass::Letter || kind == base::MajorClass::Mark ||
           kind == base::MajorClass::Number;
  }

  // In dates, times and angles: "2024年度", "9月24日".
  bool IsUnitOfNumber(size_t index) const {
    constexpr std::u32string_view kUnits = U"年月日号號時时分秒度";
    // Walks back over a run of units until a digit is found. In "2024年度" it goes from 度 to 年 to 4;
    // a run that reaches the head of the line without a digit is ordinary text.
    while (index > 0 && kUnits.find(words[index].code_point) != kUnits.npos) {
      if (IsDigit(--index)) return true;
    }
    return false;
  }

  // Chinese and Japanese have no blanks. There a word is a run of ideographs, of Hiragana or of Katakana.
  base::Script UnspacedScriptOf(size_t index) const {
    constexpr char32_t kLongVowel = 0x30FC;  // belongs to the letter before it
    // Digits have the script Common too, so a unit joins the number before it and parts from
    // ideographs behind it that are no units.
    if (IsUnitOfNumber(index)) return base::Script::Common;
    while (index > 0 && words[index].code_point == kLongVowel) --index;
    const base::Script script = GetUnicodeScript(words[index].code_point);
    const bool has_blanks =
        script != base::Script::Han && script != base::Script::Hiragana && script != base::Script::Katakana;
    return has_blanks ? base::Script::Common : script;
  }

  // The number of a note, raised behind a word.
  bool IsNoteMark(size_t index) const {
    constexpr float kSmaller = 0.8f, kLeastRise = 0.15f;  // of the text before it
    // Needs an index of at least 1 within the line. JoinsNext makes sure of both by asking
    // IsInWord first.
    const CJXQPVT_Word &text = words[index - 1], &mark = words[index];
    // With text of size 10, a digit of size 7 raised by 2 is a mark, as 7 < 8 and 2 > 1.5. The
    // superscript property can stand in for the rise, but not for the smaller size.
    return IsDigit(index) && mark.font_size < kSmaller * text.font_size &&
           (mark.props.script_kind == pdf::ScriptKind::Superscript ||
            mark.y - text.y > kLeastRise * text.font_size);
  }

  // A box to tick, or another sign that its font has in the place of a letter.
  bool IsPicture(size_t index) const {
    // Without a font map no sign counts as a picture.
    const pdf::FontPtr font = fonts ? fonts->GetFontByIndex(words[index].font_index) : nullptr;
    return font && pdf::HasPicturesForLetters(*font);
  }

  // Tells whether the words at `index` and `index + 1` belong to one clicked word. The range
  // checks in IsInWord come first, as the later tests read both entries directly; they also end
  // the search at the end of the line.
  bool JoinsNext(size_t index) const {
    if (!IsInWord(index) || !IsInWord(index + 1) || IsFollowedByGap(index) || IsNoteMark(index + 1))
      return false;
    if (UnspacedScriptOf(index) != UnspacedScriptOf(index + 1)) return false;
    if (words[index].font_index != words[index + 1].font_index && IsPicture(index) != IsPicture(index + 1))
      return false;
    // Where Latin and Arabic letters touch, each are a word.
    const auto runs_right = [&](size_t i) {
      return GetUnicodeBidiClass(words[i].code_point) == base::BidiClass::L;
    };
    const auto runs_left = [&](size_t i) { return IsRightToLeftChar(words[i].character); };
    // Only a direct meeting of the two directions parts a word. European digits are in neither
    // group, so they join letters of both.
    return !(runs_right(index) && runs_left(index + 1)) && !(runs_left(index) && runs_right(index + 1));
  }

  // In the order of the text, so that neighbouring indexes are neighbouring words;
  // SelectWordAtPoint counts places on that ground.
  const std::vector<CJXQPVT_Word> words;
  IJXQ_Edit_FontMap* const fonts;  // may be null
};

// The blank at which a line wraps keeps its last word from the next line's first: whoever goes to the end of
// the line types before it, and before all blanks that lead to the next column.
Place BeforeWrap(CJXQPDF_VariableText& text, const Place& place) {
  // The end of a section has no wrap behind it, so a blank typed there stays in front of the
  // caret.
  if (place != text.GetLineEndPlace(place) || place == text.GetSectionEndPlace(place)) return place;
  auto it = text.GetIterator();
  it.SetAt(place);
  const std::optional<CJXQPVT_Word> last = it.GetWord();
  if (!last || last->character != u' ') return place;
  Place before = text.GetPrevWordPlace(place);
  // A place names the word that the caret stands behind, and a negative word index means the head
  // of the line. The test for it keeps the walk within a line that holds nothing but blanks.
  while (last->props.on_page.IsGap() && before.word >= 0 && text.GetCharacter(before) == u' ')
    before = text.GetPrevWordPlace(before);
  return before;
}

}  // namespace

// ---- Moving ----

void CJXQ_Edit::MoveCaretTo(const Place& place) {
  // The caret's previous place is kept for IsCaretLineChanged, so a second call for the same move
  // would lose it.
  old_caret_ = std::exchange(caret_, place);
  caret_set_ = true;
  // The offered label and the deleted item last only while the caret stays in their section.
  if (offered_label_ && offered_label_->section != place.section) offered_label_.reset();
  if (deleted_item_ && deleted_item_->section != place.section) deleted_item_.reset();
}

// Sets the places only: unlike SetSel, it neither scrolls nor refreshes nor notifies.
void CJXQ_Edit::SetCaretState(const pdf::CaretState& state) {
  MoveCaretTo(state.place);
  selection_begin_ = state.selection.begin;
  selection_end_ = state.selection.end;
}

// After typesetting, words stand on other lines.
void CJXQ_Edit::UpdatePlaces() {
  for (Place* const place : {&caret_, &selection_begin_, &selection_end_}) {
    if (!place->IsNone()) text_.UpdateWordPlace(*place);
  }
}

void CJXQ_Edit::ShowMove(bool with_anchor) {
  ScrollToCaret();
  if (with_anchor) UpdateCaretAnchor();
  NotifyCaret();
}

// With `shift`, the selection grows or shrinks from where it was begun.
void CJXQ_Edit::FinishMove(const Place& target, bool shift, bool with_anchor) {
  // Saved before MoveCaretTo overwrites it: the first move with `shift` starts the selection here,
  // while later ones keep its begin and move its end.
  const Place from = caret_;
  MoveCaretTo(target);
  if (!shift) {
    SelectNone();
    Collapse();
    ShowMove(with_anchor);
    return;
  }
  if (!IsSelected()) selection_begin_ = from;
  selection_end_ = caret_;
  if (caret_ == from) return;
  ScrollToCaret();
  Refresh();
  if (with_anchor) UpdateCaretAnchor();
  NotifyCaret();
}

void CJXQ_Edit::MoveVertically(bool shift,
                               Place (CJXQPDF_VariableText::*search)(const Place&, CJXQ_PointF) const) {
  if (!IsReady()) return;
  // The anchor is left as it was, so that a run of moves up or down keeps aiming at the same
  // column, even across shorter lines.
  FinishMove(BeforeWrap(text_, (text_.*search)(caret_, caret_anchor_)), shift, /*with_anchor=*/false);
}

// The end of a wrapped line and the head of the next are one gap in the text: both ways step over the pair.
Place CJXQ_Edit::StepBack(Place from, bool skip_clusters) const {
  const bool heads_wrapped_line =
      from == text_.GetLineBeginPlace(from) && from != text_.GetSectionBeginPlace(from);
  // The first step only leads to the end of the line above, which is the same gap in the text; the
  // second passes a word.
  if (heads_wrapped_line) from = text_.GetPrevWordPlace(from, skip_clusters);
  return text_.GetPrevWordPlace(from, skip_clusters);
}

Place CJXQ_Edit::StepOn(const Place& from, bool skip_clusters) const {
  const Place target = text_.GetNextWordPlace(from, skip_clusters);
  // The end of a section is a real stop and is not skipped, since the next place belongs to
  // another section.
  const bool ends_wrapped_line =
      target == text_.GetLineEndPlace(target) && target != text_.GetSectionEndPlace(target);
  return ends_wrapped_line ? text_.GetNextWordPlace(target, skip_clusters) : target;
}

// The keys go where they point, also in text that runs to the left.
void CJXQ_Edit::MoveSideways(bool to_left, bool shift) {
  if (!IsReady()) return;
  // Forward means onward in the text: the right key where lines begin at the left, the left key
  // where they begin at the right.
  const bool is_forward = to_left == text_.BeginsAtRight(caret_.section);
  // Without `shift`, a selection collapses to the side the key points to, and the caret takes no
  // further step.
  if (!shift && IsSelected()) {
    const Range selection = GetSelectWordRange();
    FinishMove(is_forward ? selection.end : selection.begin, false, true);
    return;
  }
  // Without right-to-left text, the order of the text is also that on the screen, so plain steps
  // will do. Otherwise the neighbour is looked up by its position.
  if (!text_.IsSectionRightToLeft(caret_.section)) {
    FinishMove(is_forward ? StepOn(caret_, !shift) : StepBack(caret_, !shift), shift, true);
    return;
  }
  std::optional<Place> target = text_.FindPlaceBeside(caret_, to_left, !shift);
  if (!target) {
    // Nothing stands beside the caret in this line, so the move goes on from the line's end or
    // head into the next or previous line.
    const Place edge = is_forward ? text_.GetLineEndPlace(caret_) : text_.GetLineBeginPlace(caret_);
    target = is_forward ? StepOn(edge, !shift) : StepBack(edge, !shift);
    if (target == edge) target = caret_;  // the text ends there
  }
  FinishMove(*target, shift, true);
}

void CJXQ_Edit::MoveToEdge(const Place& target, bool shift, bool to_begin) {
  if (!IsReady()) return;
  const Range selection = GetSelectWordRange();
  const bool leaves_selection = !shift && IsSelected();
  // Leaving a selection without `shift` ignores `target`: the caret goes to the begin or end of
  // what was selected.
  FinishMove(!leaves_selection ? target : to_begin ? selection.begin : selection.end, shift, true);
}

void CJXQ_Edit::MoveHome(bool shift, bool control) {
  MoveToEdge(control ? text_.GetBeginWordPlace() : text_.GetLineBeginPlace(caret_), shift, true);
}

void CJXQ_Edit::MoveEnd(bool shift, bool control, const IsFilled& is_filled) {
  MoveToEdge(control ? text_.GetEndWordPlace() : EndOfTextInLine(is_filled), shift, false);
}

// Returns where the text ends that stands behind the caret in its line.
Place CJXQ_Edit::EndOfTextInLine(const IsFilled& is_filled) {
  // Takes the first text that ends beyond the caret. The comparison is strict, so pressing the key
  // again at such an end leads on to the next one. A gap that `is_filled` reports as filled does
  // not stop the caret.
  for (const auto& [end, gap, begin] : pdf::FindTextsBeforeGaps(text_, caret_))
    if (end > caret_ && !(is_filled && is_filled(TextToEditRect(gap)))) return end;
  return BeforeWrap(text_, text_.GetLineEndPlace(caret_));
}

void CJXQ_Edit::SetCaretByIndex(int index) {
  if (IsReady()) FinishMove(text_.WordIndexToWordPlace(index), false, true);
}

bool CJXQ_Edit::IsCaretLineChanged() const {
  return IsReady() && (caret_.section != old_caret_.section || caret_.line != old_caret_.line);
}

// ---- The pointer ----

void CJXQ_Edit::OnMouseDown(CJXQ_PointF point, bool shift, bool control) {
  if (!IsReady()) return;
  // Together with control, shift does not extend: the press sets the caret anew and drops the
  // selection.
  if (shift && !control) {
    ExtendSelectionToPoint(point);
  } else {
    FinishMove(BeforeWrap(text_, SearchWordPlace(point)), false, true);
  }
}

void CJXQ_Edit::ExtendSelectionToPoint(CJXQ_PointF point) {
  if (IsReady()) FinishMove(BeforeWrap(text_, SearchWordPlace(point)), true, true);
}

bool CJXQ_Edit::SelectWordAtPoint(CJXQ_PointF point) {
  if (!IsReady()) return false;
  const Place at = SearchWordPlace(point);
  const ClickedLine line(text_, at, GetFontMap());
  // Counts the words before the clicked gap, so `clicked - 1` is the word before it and `clicked`
  // the one behind it.
  const auto clicked = static_cast<size_t>(
      std::ranges::count_if(line.words, [&](const CJXQPVT_Word& word) { return word.place <= at; }));
  size_t begin = clicked, end = clicked;
  // The word before the gap is preferred. If neither side is in a word, the range stays empty and
  // so does the selection.
  if (clicked > 0 && line.IsInWord(clicked - 1)) {
    --begin;
  } else if (line.IsInWord(clicked)) {
    ++end;
  }
  if (begin < end) {
    while (begin > 0 && line.JoinsNext(begin - 1)) --begin;
    while (line.JoinsNext(end - 1)) ++end;
  }
  // A selection begins behind the word before its first. For a click between "c" and "d" in "ab
  // cd", begin = 3 and end = 5, so it runs from the place of the blank to that of "d".
  selection_begin_ = begin > 0 ? line.words[begin - 1].place : text_.GetLineBeginPlace(at);
  selection_end_ = end > 0 ? line.words[end - 1].place : selection_begin_;
  return true;
}

void CJXQ_Edit::SelectSectionAtPoint(CJXQ_PointF point) {
  if (!IsReady()) return;
  const Place at = SearchWordPlace(point);
  selection_begin_ = text_.GetSectionBeginPlace(at);
  selection_end_ = text_.GetSectionEndPlace(at);
}

// ---- The selection ----

CJXQPVT_WordRange CJXQ_Edit::GetSelectWordRange() const {
  // The stored begin is where the selection was started and the end is where the caret went, so
  // they are in reverse order after selecting backwards.
  Range range{selection_begin_, selection_end_};
  range.Normalize();
  return range;
}

CJXQ_Edit::IndexRange CJXQ_Edit::GetSel() const {
  if (!IsReady()) return {};
  if (!IsSelected()) return {GetCaretIndex(), GetCaretIndex()};
  const Range range = GetSelectWordRange();
  return {text_.WordPlaceToWordIndex(range.begin), text_.WordPlaceToWordIndex(range.end)};
}

void CJXQ_Edit::SetSel(const Place& begin, const Place& end) {
  if (!IsReady()) return;
  selection_begin_ = begin;
  selection_end_ = end;
  MoveCaretTo(end);
  ScrollToCaret();
  Refresh();
  UpdateCaretAnchor();
  NotifyCaret();
}

void CJXQ_Edit::SetSelByIndex(int begin, int end) {
  if (!IsReady()) return;
  // A negative `begin` clears the selection, and 0 with a negative `end` selects everything.
  // Otherwise the indexes are sorted, which leaves the caret at the larger one.
  if (begin < 0) {
    SelectNone();
  } else if (begin == 0 && end < 0) {
    SelectAll();
  } else {
    SetSel(text_.WordIndexToWordPlace(std::min(begin, end)),
           text_.WordIndexToWordPlace(std::max(begin, end)));
  }
}

void CJXQ_Edit::SelectAll() { SetSel(text_.GetBeginWordPlace(), text_.GetEndWordPlace()); }

void CJXQ_Edit::SelectNone() {
  if (!IsReady() || !IsSelected()) return;
  Collapse();
  Refresh();
}

std::vector<Place> CJXQ_Edit::GetSelectedLinePlaces() {
  std::vector<Place> lines;
  if (!IsReady()) return lines;
  if (!IsSelected()) {
    // Without a selection, the place of the caret's word stands for its line; if there is no such
    // word, the list stays empty.
    if (const auto word = GetCaretWord()) lines.push_back(word->place);
    return lines;
  }
  // A selection that starts behind a line's last word leaves that line out.
  const Range selection = GetSelectWordRange();
  const bool skips_first = selection.begin == text_.GetLineEndPlace(selection.begin);
  auto it = text_.GetIterator();
  it.SetAt(text_.GetLineBeginPlace(selection.begin));
  do {
    const Place line = it.GetAt();
    // The line that holds the end of the selection is still included; the walk stops at the first
    // one behind it.
    if (line.section > selection.end.section ||
        (line.section == selection.end.section && line.line > selection.end.line)) {
      break;
    }
    if (!lines.empty() || !skips_first || line.section != selection.begin.section ||
        line.line != selection.begin.line) {
      lines.push_back(line);
    }
  } while (it.NextLine());
  return lines;
}

// ---- Comparing characters ----

bool CJXQ_Edit::IsSameChar(int options, char16_t a, char16_t b) {
  const bool ignores_case = !(options & pdf::find_option::kMatchCase);
  // Compares single UTF-16 units, with both sides lowered, so the case of neither matters.
  return a == b || (ignores_case && base::ToLowerCase(a) == base::ToLowerCase(b));
}

bool CJXQ_Edit::IsWordIsolated(int options, const Place& first, const Place& last) {
  if (!(options & pdf::find_option::kWholeWords)) return true;
  const auto goes_on = [&](const Place& place, int way) {
    const ClickedLine line(text_, place, GetFontMap());
    const size_t index = std::ranges::find(line.words, place, &CJXQPVT_Word::place) - line.words.begin();
    // At the head of the line, -1 wraps to a huge index, which the size check below rejects. The
    // edges of a line thus count as edges of a word.
    const size_t other = index + way;
    return other < line.words.size() &&
           pdf::AreInOneWord(line.words[index].code_point, line.words[other].code_point) &&
           !line.IsFollowedByGap(std::min(index, other));
  };
  // Only the outer neighbours of the match are looked at, so blanks within it do no harm.
  return !goes_on(first, -1) && !goes_on(last, 1);
}
