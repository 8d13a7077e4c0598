// Typing, deleting and pasting: each is one piece of text in the place of another.

#include <algorithm>
#include <deque>

#include "base/text/list_label.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"
#include "pdf/edit/edit.h"
#include "pdf/edit/font_fitting.h"
#include "pdf/edit/row_texts.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/edit/thai_clusters.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/thai_forms.h"

namespace {

using Place = CJXQPVT_WordPlace;

constexpr bool IsKangxiRadical(char32_t c) { return c >= 0x2F00 && c <= 0x2FD5; }

// A word holds one UTF-16 unit, so a character above U+FFFF becomes two words with the same
// charset and look: U+1F600 goes in as D83D and DE00. Code that steps through the text must keep
// such pairs together.
void AppendCharacter(std::vector<pdf::NewWord>& words, char32_t character, pdf::NewWord word) {
  std::u16string units;
  base::AppendUtf16CodePoint(units, character);
  for (const char16_t unit : units) {
    word.character = unit;
    words.push_back(word);
  }
}

}  // namespace

// ---- The step that all changes share ----

std::optional<CJXQ_Edit::Replacement> CJXQ_Edit::Replace(Range range, const Insert& insert, Fit fit,
                                                         bool undo) {
  // What goes in or out, and into the steps of undo, has the size that it has where there is room.
  if (auto_fit_ && typing_look_) pdf::ScaleWords(text_, largest_fit_);
  text_.UpdateWordPlace(range.begin);
  text_.UpdateWordPlace(range.end);
  // The caret and the typesetting are recorded before anything changes, as undo has to return to
  // them.
  const pdf::CaretState before = GetCaretState();
  pdf::TypesetState before_change = text_.GetTypesetState();
  // The letters around take other glyphs, and maybe another font, to join the new ones.
  Range word{FindWordToJoin(range.begin), FindEndToJoin(range.end)};
  const std::optional<NumberOfItem> number = undo && undo_enabled_ ? FindNumberAround(range) : std::nullopt;
  // Counts the words from the end of the range to the text behind the number, to find that spot
  // again after the change. With the text at word 5 and the range ending at 2, it is 2; if the new
  // text ends at 3, the stretch ends at 5.
  const int words_to_text = number ? number->text - 1 - range.end.word : 0;
  if (number) word.end.word = number->text - 1;
  const bool joins_word = word != range;
  pdf::TextSlice removed, removed_with_word;
  // Copied now, since part of it is taken out below.
  if (joins_word) removed_with_word = text_.CopyText(word);
  removed_look_.reset();
  if (!range.IsEmpty()) {
    // A place stands behind its word, so the first word to be removed is found one character on
    // from the beginning of the range.
    const std::optional<CJXQPVT_Word> first =
        typing_look_ ? GetWordAt(NextCharacter(range.begin)) : std::nullopt;
    if (first) removed_look_ = {range.begin, first->props};
    removed = text_.TakeText(range);
  }
  const Place end = insert ? insert(range.begin) : range.begin;
  // Nothing went out and nothing came in. Leaving here keeps an empty step out of the undo list
  // and tells the callers not to report.
  if (removed.IsEmpty() && end == range.begin) return std::nullopt;
  if (number) FitGapBehindNumber(range.begin.section, number->width);

  // The length is noted before the neighbouring letters are added to what undo stores, so reports
  // count just the range that was asked for.
  const Replacement done{range, removed.GetLength(), range.begin, end};
  MoveCaretTo(end);
  Collapse();
  RelayoutAll();
  Range new_word{word.begin, end};
  text_.UpdateWordPlace(new_word.begin);  // the change may have moved them to other lines
  text_.UpdateWordPlace(new_word.end);
  // Searched again, since the new text may join with other letters behind it than the old text
  // did.
  new_word.end = FindEndToJoin(new_word.end);
  TakeJoiningFont(new_word);
  if (number) new_word.end.word = end.word + words_to_text;
  // Other glyphs may have other widths, so the lines are laid out a second time if shaping changed
  // any.
  if (Shape({range.begin, end})) RelayoutAll();
  if (undo && undo_enabled_ && !text_.GetPasswordChar()) {
    pdf::TextSlice inserted;
    if (!new_word.IsEmpty()) inserted = text_.CopyText(new_word);
    // The step of undo starts at word.begin, so what it puts back must include the neighbours as
    // they were, just as the inserted copy includes them as they are now.
    if (joins_word) removed = std::move(removed_with_word);
    AddEditUndoItem(std::make_unique<pdf::TextChange>(*this, std::move(before_change), word.begin,
                                                      std::move(removed), std::move(inserted), before,
                                                      GetCaretState()));
  }
  ShowChange();
  AutoFit(fit);
  return done;
}

void CJXQ_Edit::Report(Notification notification, const Place& a, const Place& b) {
  if (operation_notify_enabled_ && operation_notify_) (operation_notify_->*notification)(a, b);
}

// The common part was replaced; the longer text goes on behind it.
void CJXQ_Edit::ReportReplacement(const Replacement& done) {
  if (done.removed_length == 0) {
    Report(&IJXQ_Edit_OprNotify::OnInsertText, caret_, old_caret_);
    return;
  }
  // This is where the removed text would end if it were still there. With 3 words removed at index
  // 10 and 5 inserted, the ends are 13 and 15: 10 to 13 is reported as replaced, 13 to 15 as
  // inserted.
  const int removed_end = text_.WordPlaceToWordIndex(done.begin) + done.removed_length;
  const int inserted_end = text_.WordPlaceToWordIndex(caret_);
  if (inserted_end >= removed_end) {
    const Place common_end = text_.WordIndexToWordPlace(removed_end);
    Report(&IJXQ_Edit_OprNotify::OnReplaceRange, done.begin, common_end);
    if (inserted_end > removed_end) Report(&IJXQ_Edit_OprNotify::OnInsertText, common_end, caret_);
    return;
  }
  // The new text is shorter: with 3 words removed at index 10 and 1 inserted, 10 to 11 is reported
  // as replaced and the rest as cleared. If nothing was inserted, the clearing is the sole report.
  // The last place is one of the old text.
  if (caret_ != done.begin) Report(&IJXQ_Edit_OprNotify::OnReplaceRange, done.begin, caret_);
  Report(&IJXQ_Edit_OprNotify::OnClear, caret_, done.removed.end);
}

CJXQPVT_WordRange CJXQ_Edit::SelectionOrCaret() {
  // An empty range at the caret makes Replace insert without removing.
  return IsSelected() ? GetSelectWordRange() : Range{caret_, caret_};
}

// ---- Typing ----

bool CJXQ_Edit::InsertWord(char32_t character, Charset charset, const CJXQPVT_WordProps* props) {
  if (!IsReady() || IsOverflow()) return false;
  Range range{caret_, caret_};
  const char16_t before = text_.GetCharacter(caret_);
  // The first half is already in the text as a word of its own. The range is widened to take it
  // out, and the whole character goes in: D83D followed by DE00 becomes U+1F600.
  if (base::IsLowSurrogate(character) && base::IsHighSurrogate(before)) {  // keyboards may send halves
    character = base::CombineSurrogates(before, character);
    range.begin = text_.GetPrevWordPlace(caret_);
  }
  // Asked after the halves are joined, because half a character says nothing about its script.
  charset = CharsetOf(character, charset);
  std::optional<CJXQPVT_WordProps> look;
  // props will point into look, which therefore has to live until Replace is done. If no font has
  // the character, the look keeps its own.
  if (!props && (look = LookForTyping(range.begin))) {
    const int font = GetFontMap() ? GetFontMap()->GetCharFontIndex(character, charset, look->font_index) : -1;
    if (font >= 0) look->font_index = font;
    props = &*look;
  }
  // Copied before the change, so that the label settled below is the one on offer when the
  // character was typed.
  const std::optional<OfferedLabel> offer = offered_label_;
  std::vector<pdf::NewWord> words;
  AppendCharacter(words, character, {.charset = charset, .props = props});
  if (!Replace(
          range, [&](const Place& at) { return text_.InsertWords(at, words); }, Fit::Shrink))
    return false;
  Report(&IJXQ_Edit_OprNotify::OnInsertWord, caret_, old_caret_);
  if (offer) PreferTypedLabel(*offer);
  return true;
}

bool CJXQ_Edit::InsertReturn(const CJXQPVT_SecProps* section, const CJXQPVT_WordProps* words,
                             float first_spacing) {
  if (!IsReady() || IsOverflow()) return false;
  // Return in an item without text ends the list instead of adding another empty item.
  if (IsAtEmptyItem()) return LeaveList();
  // The text's first line has no distance above it; a paragraph below wants what the second has. Below other
  // lines, it is as far away as they are from each other.
  constexpr float kNoSpacing = 1e-6f;
  // The style below holds a pointer to this copy, so it must outlive the insertion.
  std::optional<CJXQPVT_SecProps> inherited = text_.GetSecProps(caret_.section);
  const std::optional<CJXQPVT_SecProps> second = text_.GetSecProps(1);
  if (inherited && second && caret_.section == 0 && std::abs(inherited->line_spacing) < kNoSpacing &&
      LinePropsOf(0).size() == 1) {
    // With no spacing on the first paragraph's single line and 14 on the second paragraph, the new
    // one gets 14 and doesn't stick to the line above.
    inherited->line_spacing = second->line_spacing;
  }
  const pdf::TextStyle style{.section = section     ? section
                                        : inherited ? &*inherited
                                                    : nullptr,
                             .words = words};
  const auto done = BeginParagraph(
      [&](const Place& at) { return text_.InsertSection(at, style, /*carry_lines=*/true, first_spacing); });
  if (done) Report(&IJXQ_Edit_OprNotify::OnInsertReturn, caret_, old_caret_);
  return done.has_value();
}

bool CJXQ_Edit::InsertText(std::u16string_view text, Charset charset, const CJXQPVT_SecProps* section,
                           const CJXQPVT_WordProps* words, ThaiInput thai_input) {
  if (!IsReady() || IsOverflow()) return false;
  Range range = SelectionOrCaret();
  std::u16string composed;
  // Clusters are composed for a single typed character without a selection; longer text goes in as
  // it is.
  if (thai_input == ThaiInput::IntoClusters && !IsSelected() && text.size() == 1 &&
      IsThaiBlockChar(text[0])) {
    constexpr int kLongestCluster = 16;
    Place begin = caret_;
    for (int i = 0; i < kLongestCluster; ++i) begin = text_.GetPrevWordPlace(begin);
    const auto replacement = CJXQ_ThaiCluster::Compose(text_.GetText({begin, caret_}), text[0]);
    // The character can't follow what stands before the caret, so it is refused and the text stays
    // untouched.
    if (!replacement) return false;
    for (int i = 0; i < replacement->replaced; ++i) range.begin = PreviousCharacter(range.begin);
    // text is a mere view, so the string it refers to is kept in composed until the insertion is
    // over.
    composed = std::u16string(std::u16string_view(DecomposeThaiSaraAm(replacement->text)));
    text = composed;
  }
  // Asked before Replace, which collapses the selection.
  const bool had_selection = IsSelected();
  const std::optional<OfferedLabel> offer = offered_label_;
  const auto done = Replace(
      range, [&](const Place& at) { return InsertTextAt(at, text, charset, section, words); }, Fit::Shrink);
  if (!done) return false;
  if (had_selection) {
    ReportReplacement(*done);
  } else {
    Report(&IJXQ_Edit_OprNotify::OnInsertText, caret_, old_caret_);
  }
  if (offer) PreferTypedLabel(*offer);
  return true;
}

bool CJXQ_Edit::InsertWords(const std::vector<CJXQPVT_Word>& words, bool undo) {
  if (!IsReady() || IsOverflow()) return false;
  const bool is_return = words.size() == 1 && pdf::IsBreakUnit(words[0].character);
  // A lone break counts as the Return key, so it leaves the list from an empty item as
  // InsertReturn does.
  if (is_return && IsAtEmptyItem()) return LeaveList();
  const bool is_item = !words.empty() && words[0].props.HasStyle(pdf::word_style::kListLabel);
  const Range range = SelectionOrCaret();
  // Items going into an item are handled apart, unless the range begins at the head of a line.
  if (is_item && range.begin.word >= 0 && IsListItem(range.begin.section)) return InsertItems(range, words);
  const std::optional<OfferedLabel> offer = offered_label_;
  const auto insert = [&](const Place& at) { return InsertRecords(at, words); };
  const auto done = is_return ? BeginParagraph(insert, undo) : Replace(range, insert, Fit::Shrink, undo);
  if (done) ReportReplacement(*done);
  if (done && offer && !is_return) PreferTypedLabel(*offer);
  return done.has_value();
}

// ---- What goes in ----

pdf::FontCharset CJXQ_Edit::CharsetOf(char32_t character, Charset charset) const {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  return fonts ? fonts->CharsetOfChar(character, charset) : charset;
}

Place CJXQ_Edit::InsertTextAt(Place place, std::u16string_view text, Charset charset,
                              const CJXQPVT_SecProps* section, const CJXQPVT_WordProps* words) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  const std::optional<CJXQPVT_WordProps> look = words ? std::nullopt : LookForTyping(place);
  if (look) words = &*look;
  // A deque, because the collected words point to its elements: adding at the end leaves those
  // pointers valid, where a vector might move its contents.
  std::deque<CJXQPVT_WordProps> substitutes;  // for characters that the given font lacks
  const auto has_code = [&](int font, char32_t character) {
    const uint32_t code = fonts->GetCharCodeInFont(font, character);
    return code != 0 && code != pdf::kNoCharCode;
  };
  // Null for a character that no font shows.
  const auto props_for = [&](char32_t& character, Charset kind) -> const CJXQPVT_WordProps* {
    // The front element is the given look itself; without a font map there is nothing to compare,
    // and it serves for every character.
    if (!fonts || has_code(words->font_index, character)) return &substitutes.front();
    if (IsKangxiRadical(character)) {  // looks like an ordinary ideograph
      const std::u16string plain = DecomposeUnicodeChar(static_cast<char16_t>(character));
      // character is a reference, so the caller inserts the plain ideograph too: U+2F00 goes in as
      // U+4E00.
      if (plain.size() == 1) character = plain[0];
      if (has_code(words->font_index, character)) return &substitutes.front();
    }
    const int font = fonts->GetCharFontIndex(character, kind, words->font_index);
    // With a look taken from the text, the character goes in even though no font has it. With a
    // look given by the caller, it is left out.
    if (font < 0) return look ? &substitutes.front() : nullptr;
    // Neighbouring characters in the same substitute font share one element.
    if (substitutes.back().font_index != font) {
      substitutes.push_back(substitutes.front());
      substitutes.back().font_index = font;
    }
    return &substitutes.back();
  };
  // props_for relies on a front element. It is called just when words is set, which is when this
  // one is added.
  if (words) {
    substitutes.push_back(pdf::LookOf(*words));  // the given one may be that of another character
  }

  std::vector<pdf::NewWord> paragraph;
  for (size_t i = 0; i < text.size();) {
    if (pdf::IsBreakUnit(text[i])) {
      // The words collected so far must go in before the break, which belongs behind them.
      place = text_.InsertWords(place, paragraph);
      paragraph.clear();
      // Two different break characters in a row are one break, two equal ones are two: "\r\n"
      // begins one paragraph, "\n\n" begins two.
      const bool is_pair = i + 1 < text.size() && pdf::IsBreakUnit(text[i + 1]) && text[i + 1] != text[i];
      i += is_pair ? 2 : 1;
      place = text_.InsertSection(place, {.section = section, .words = words});
      continue;
    }
    char32_t character = base::NextCodePoint(text, i);
    if (character == '\t') character = ' ';
    pdf::NewWord word{.charset = CharsetOf(character, charset)};
    if (words) word.props = props_for(character, word.charset);
    // Without any look the character goes in with none; with a look, a null from props_for drops
    // it.
    if (!words || word.props) AppendCharacter(paragraph, character, word);
  }
  return text_.InsertWords(place, paragraph);
}

// A label is known by its style or by its text up to the first blank: "1. Milk" is tested as "1.".
// Text without a blank counts as a label by style alone.
static bool BeginsWithLabel(std::span<const CJXQPVT_Word> words) {
  if (!words.empty() && words[0].props.HasStyle(pdf::word_style::kListLabel)) return true;
  std::u16string label;
  for (const CJXQPVT_Word& word : words) {
    if (word.character == u' ' || word.character == u'\t') return base::IsListLabel(label);
    label += word.character;
  }
  return false;
}

Place CJXQ_Edit::InsertRecords(Place place, const std::vector<CJXQPVT_Word>& words) {
  // What goes in together keeps its left edge, and all items theirs.
  const Place first = place;
  const bool begins_paragraph = first == text_.GetSectionBeginPlace(first);
  std::vector<pdf::NewWord> paragraph;
  for (size_t i = 0; i < words.size(); ++i) {
    const CJXQPVT_Word& word = words[i];
    if (!pdf::IsBreakUnit(word.character)) {
      // The new words point to the looks of the caller's records, which must stay in place until
      // they are inserted.
      paragraph.push_back({.character = word.character == u'\t' ? u' ' : word.character,
                           .charset = CharsetOf(word.character, Charset::kDefault),
                           .props = &word.props});
      continue;
    }
    place = text_.InsertWords(place, paragraph);
    paragraph.clear();
    const bool is_pair = i + 1 < words.size() && pdf::IsBreakUnit(words[i + 1].character) &&
                         words[i + 1].character != word.character;
    if (is_pair) ++i;
    // When "a", "b" and "c" go into the middle of a paragraph, "b" is aligned just if it begins
    // with a label, while "c" is, because its break falls in a later paragraph than the first. At
    // the head of a paragraph, all are.
    const bool is_aligned =
        begins_paragraph || place.section > first.section || BeginsWithLabel(std::span(words).subspan(i + 1));
    place = text_.InsertSection(place, {.words = &word.props, .begins_below_label = is_aligned},
                                /*carry_lines=*/true);
  }
  return text_.InsertWords(place, paragraph);
}

// ---- Deleting ----

Place CJXQ_Edit::PreviousCharacter(const Place& place) const {
  const Place before = text_.GetPrevWordPlace(place);
  // A hidden word can't be a stop for the caret, so the search goes on from the place before it.
  if (text_.HidesWord(place)) return PreviousCharacter(before);
  const bool is_pair =
      base::IsLowSurrogate(text_.GetCharacter(place)) && base::IsHighSurrogate(text_.GetCharacter(before));
  // Steps over both halves of a pair, so that deleting never leaves one half behind.
  return is_pair ? text_.GetPrevWordPlace(before) : before;
}

// Behind a whole cluster. The head of a wrapped line is where its last line ends.
Place CJXQ_Edit::NextCharacter(const Place& place) const {
  const Place next = text_.GetNextWordPlace(place, /*skip_clusters=*/true);
  // A place with a negative word in the same paragraph is the head of a wrapped line, with no
  // character between. Without a second step, Delete would get an empty range there. In another
  // paragraph it is the break that has been passed.
  const bool is_same_gap = next.section == place.section && next.word < 0;
  return is_same_gap ? text_.GetNextWordPlace(next, /*skip_clusters=*/true) : next;
}

// Whether a paragraph has its words in columns. The gap behind its label doesn't count.
static bool IsRowOfColumns(CJXQPDF_VariableText_Iterator it, int section, size_t label_size) {
  constexpr float kGap = 2;  // in font sizes; blanks of justified lines are narrower
  it.SetAt({section, 0, -1});
  float blanks = 0, font_size = 0;
  for (size_t i = 0; it.NextWord() && it.GetAt().section == section; ++i) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word || i < label_size) continue;
    if (word->character == u' ') {
      blanks += word->width;
      continue;
    }
    // Blanks are measured against the font size of the word before them: at size 12, more than 24
    // makes a column. Until a first word is found the size is 0, so leading blanks don't count.
    if (font_size > 0 && blanks > kGap * font_size) return true;
    blanks = 0;
    font_size = word->font_size;
  }
  return false;
}

bool CJXQ_Edit::Backspace() {
  if (!IsReady()) return false;
  // Checked before anything is deleted: a label that was just offered is taken back as a whole.
  if (offered_label_ && (IsAtEmptyItem() || IsBehindOfferedLabel())) return LeaveList();
  if (LeaveDrawnList()) return true;
  Place caret = caret_;
  text_.UpdateWordPlace(caret);
  const auto report = [&] { Report(&IJXQ_Edit_OprNotify::OnBackspace, caret_, old_caret_); };
  // In front of an item's text, Backspace removes the label and not the character before the
  // caret.
  if (IsBeforeTextOfItem()) {
    const bool done = TakeLabel(caret.section);
    if (done) report();
    return done;
  }
  // True if the first paragraph is empty and another one follows.
  const bool is_first = caret.section == 0 && text_.GetSectionCount() > 1 &&
                        text_.GetSectionEndPlace(caret) == text_.GetBeginWordPlace();
  // A row stays level with those of its table that are texts of their own.
  if (!is_first || !IsRichText() || IsRowOfColumns(text_.GetIterator(), 1, GetItemLabel(1).size()))
    return DeleteText({PreviousCharacter(caret), caret}, Fit::Grow, report);

  // Nothing is above the first paragraph. Once it is empty, the next one comes up to its place.
  BeginGroupUndo();
  // Deleting the break keeps the first paragraph's look, so it takes on that of the next one
  // beforehand. Its own first spacing stays, which holds the text at its height. The group makes
  // both changes one step of undo.
  ChangeSections({0}, [&](int first) {
    const pdf::SectionLook old = text_.GetSectionLook(first);
    pdf::SectionLook look = text_.GetSectionLook(first + 1);
    if (!look.line_props.empty() && !old.line_props.empty())
      look.line_props[0].spacing = old.line_props[0].spacing;
    text_.SetSectionLook(first, look);
    return true;
  });
  const bool done = DeleteText({caret, NextCharacter(caret)}, Fit::Grow, report);
  EndGroupUndo();
  return done;
}

bool CJXQ_Edit::Delete() {
  if (!IsReady()) return false;
  // Behind a text of a row there is nothing to delete: the next one keeps its place.
  if (IsRichText() &&
      std::ranges::count(pdf::FindTextsBeforeGaps(text_, caret_), caret_, &pdf::TextBeforeGap::end) > 0)
    return false;
  const auto report = [&] { Report(&IJXQ_Edit_OprNotify::OnDelete, caret_, old_caret_); };
  // The next item comes without its label, but to an empty line as it is.
  const Place caret = caret_;
  // Applies at the end of a paragraph that has text, when the next one is an item. Without undo
  // the two changes couldn't be grouped, so the plain deletion is used.
  const bool takes_label = IsRichText() && undo_enabled_ && text_.GetSectionEndPlace(caret) == caret &&
                           text_.GetSectionBeginPlace(caret) != caret && FindTextOfItem(caret.section + 1);
  if (!takes_label) return DeleteText({caret, NextCharacter(caret)}, Fit::None, report);
  BeginGroupUndo();
  TakeLabel(caret.section + 1);
  // Taking the label may have moved the caret into the next paragraph, but the deletion has to
  // start from the old place.
  SetCaretState({caret, {caret, caret}});
  const bool done = DeleteText({caret, NextCharacter(caret)}, Fit::None, report);
  EndGroupUndo();
  return done;
}

bool CJXQ_Edit::Clear() {
  if (!IsReady() || !IsSelected()) return false;
  // Copied, as the selection is gone once the text has been removed, and the report still needs
  // its ends.
  const Range range = GetSelectWordRange();
  return DeleteText(range, Fit::Grow, [&] { Report(&IJXQ_Edit_OprNotify::OnClear, range.begin, range.end); });
}

bool CJXQ_Edit::ClearRange(const Range& range) {
  // Without a function to insert, Replace ends where the range begins. An empty range changes
  // nothing, so it returns false and isn't reported.
  if (!Replace(range, nullptr, Fit::Grow)) return false;
  Report(&IJXQ_Edit_OprNotify::OnClear, range.begin, range.end);
  return true;
}

// ---- The whole text ----

void CJXQ_Edit::DeleteAll() {
  // Goes past Replace: no undo step, layout or report comes from here, so a caller has to lay out
  // and show the text afterwards, as SetText does through FinishSetText.
  if (!IsReady()) return;
  if (auto_fit_ && typing_look_) text_.SetFontSize(largest_fit_);
  text_.DeleteWords(GetWholeWordRange());
  // The stored steps refer to text that no longer exists.
  undo_.Reset();
  old_caret_ = std::exchange(caret_, text_.GetBeginWordPlace());
  Collapse();
  caret_set_ = false;
}

void CJXQ_Edit::SetText(std::u16string_view text, Charset charset, const CJXQPVT_SecProps* section,
                        const CJXQPVT_WordProps* words) {
  if (!IsReady()) return;
  DeleteAll();
  // InsertTextAt gives the properties just to paragraphs that begin behind a break, so the first
  // one gets them here.
  if (section && IsRichText()) text_.SetSecProps(0, *section);
  InsertTextAt(caret_, text, charset, section, words);
  FinishSetText();
}

void CJXQ_Edit::FinishSetText() {
  RelayoutAll();
  // Shaping works on the text as laid out, and a second layout is needed if it changed glyphs.
  if (Shape(GetWholeWordRange())) RelayoutAll();
  ShowChange();
  Report(&IJXQ_Edit_OprNotify::OnSetText, caret_, old_caret_);
}

// ---- Is there room? ----

bool CJXQ_Edit::IsTextFull() const {
  const int words = text_.GetTotalWords();
  // A limit of zero or less means none; with a limit of 10, the text is full at 10 words.
  const auto is_reached = [&](int limit) { return limit > 0 && words >= limit; };
  return IsOverflow() || is_reached(text_.GetLimitChar()) || is_reached(text_.GetCharArray());
}

// Too much text matters just where it can neither be scrolled nor run over the edge. The typing
// methods then refuse further input, while deleting stays possible.
bool CJXQ_Edit::IsOverflow() const { return !scroll_enabled_ && !overflow_enabled_ && TextOverflows(); }
