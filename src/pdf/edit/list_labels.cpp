#include "pdf/edit/list_labels.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/roman_numerals.h"
#include "base/text/list_label.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/edit.h"
#include "pdf/edit/row_texts.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/font/fonts/wingdings.h"

namespace {

struct NumberStyle {
  int base;
  char16_t first_digit, suffix;

  bool IsDigit(char16_t unit) const { return unit >= first_digit && unit < first_digit + base; }
};

NumberStyle NumberStyleOf(int list_kind) {
  constexpr NumberStyle kStyles[] = {{10, u'0', u'.'}, {26, u'a', u'.'}, {26, u'A', u'.'},
                                     {10, u'0', u')'}, {26, u'a', u')'}, {26, u'A', u')'}};
  return kStyles[list_kind - 13];
}

std::u16string_view LettersOf(std::u16string_view label) {
  const auto begin = std::ranges::find_if(label, base::IsAsciiLetter);
  const auto end = std::find_if_not(begin, label.end(), base::IsAsciiLetter);
  return {begin, end};
}

base::Case CaseOf(char16_t letter) {
  return base::IsAsciiUpper(letter) ? base::Case::Upper : base::Case::Lower;
}

// Returns 0 for what is no Roman number.
int ReadRomanNumber(std::u16string_view text) {
  constexpr int kLast = 89;  // needs no more letters than a label may have
  for (int number = 1; !text.empty() && number <= kLast; ++number) {
    if (base::RomanNumeral(number, CaseOf(text[0])) == text) return number;
  }
  return 0;
}

// Labels of one list look alike: "0." stands for "12.", "(a)" for "(iv)", and "0.0" for "3.12".
std::u16string FormOf(std::u16string_view label) {
  std::u16string form;
  for (const char16_t unit : label) {
    const char16_t sign = base::IsAsciiDigit(unit)   ? u'0'
                          : base::IsAsciiLower(unit) ? u'a'
                          : base::IsAsciiUpper(unit) ? u'A'
                                                     : unit;
    const bool goes_on = base::IsAsciiDigit(unit) || base::IsAsciiLetter(unit);
    if (!goes_on || !form.ends_with(sign)) form += sign;
  }
  return form;
}

// Returns how long the number of a section is with which a paragraph begins, such as "3.2." or "2.9.10".
size_t FindSectionNumber(std::u16string_view paragraph) {
  const size_t end = std::min(paragraph.find_first_not_of(u"0123456789."), paragraph.size());
  return FormOf(paragraph.substr(0, end)).starts_with(u"0.0") ? end : 0;
}

// Documents mix "8.3." and "8.4" in one list.
bool EndsWithSpareDot(std::u16string_view label) {
  return label.ends_with(u'.') && FindSectionNumber(label) == label.size();
}
std::u16string_view WithoutSpareDot(std::u16string_view label) {
  return label.substr(0, label.size() - EndsWithSpareDot(label));
}

bool CanOpenText(char16_t sign) {
  const base::CharClass kind = GetCharClass(sign);
  return base::MajorClassOf(sign) == base::MajorClass::Letter || kind == base::CharClass::OpenPunctuation ||
         kind == base::CharClass::InitialQuote;
}

// Returns how long the number is that a paragraph such as "10.Questions" or "2)Ropes" begins with.
size_t FindTouchingNumber(std::u16string_view paragraph) {
  const size_t suffix = std::min(paragraph.find_first_not_of(u"0123456789"), paragraph.size());
  const std::u16string_view text = paragraph.substr(std::min(suffix + 1, paragraph.size()));
  const bool is_label =
      !text.empty() && base::IsListLabel(paragraph.substr(0, suffix + 1)) && CanOpenText(text[0]);
  return is_label && suffix > 0 ? suffix + 1 : 0;
}

bool IsBoxToTick(char16_t sign) {
  constexpr std::u16string_view kBoxes = u"\u2610\u25FB\u274F\u2750\u2751\u2752";
  return kBoxes.find(sign) != kBoxes.npos;
}

// "§ 2", "€ 20" and "& Co" are text, and so is "+ 49 30 1234".
bool CanOpenItems(char16_t sign, bool is_before_number) {
  constexpr std::u16string_view kSigns = u"*\u00B7";
  const base::CharClass kind = GetCharClass(sign);
  const bool is_symbol = kind == base::CharClass::MathSymbol || kind == base::CharClass::OtherSymbol;
  return base::IsBulletOrBox(sign) || IsPrivateUseChar(sign) || kind == base::CharClass::Dash ||
         kSigns.find(sign) != kSigns.npos || (is_symbol && !is_before_number);
}

constexpr std::u16string_view kBlanks = u" \u3000";  // the second is as wide as an ideograph
constexpr float kWiderThanBlank = 0.42f;             // in font sizes

std::u16string_view FirstWordOf(std::u16string_view text) {
  return text.substr(0, text.find_first_of(kBlanks));
}
std::u16string_view WithoutBlanksBefore(std::u16string_view text) {
  return text.substr(std::min(text.find_first_not_of(kBlanks), text.size()));
}

// Returns whether somebody who typed the word at the start of an item meant it for a label, though the item
// has one. "3. A. Smith", "3. 24.12." and "3. 5.5 kg" are text.
bool IsLabelToo(std::u16string_view word, std::u16string_view label, std::u16string_view label_above) {
  const std::u16string form = FormOf(word);
  if (word == label || (word.size() > 1 && form == FormOf(label))) return true;
  if (word.size() == 1 && !base::IsAsciiDigit(word[0]))
    return CanOpenItems(word[0], /*is_before_number=*/false);
  if (form == u"A.") return word.size() > 2 && ReadRomanNumber(LettersOf(word)) > 0;
  if (form == u"a." && word.size() == 2) return word == u"a." || word == u"i.";
  if (FindSectionNumber(word) > 0) {  // "2.1" below "2."
    std::u16string first(label_above.substr(0, label_above.find_last_not_of(u'.') + 1));
    first += u".1";
    return word == first || word == first + u'.';
  }
  return base::IsListLabel(word);
}

// The entries of a table of contents have the numbers of their chapters.
bool HasLeader(std::u16string_view entry) {
  constexpr std::u16string_view kLeaders[] = {u"....", u". . . .", u"\u2026\u2026"};
  return std::ranges::any_of(kLeaders, [&](auto leader) { return entry.find(leader) != entry.npos; });
}

// The gap behind a word lies to its right. Before text that runs to the left, a blank has it.
bool HasBlankBehindLabel(std::u16string_view paragraph, size_t label) {
  const std::u16string_view rest = paragraph.substr(label);
  return rest.starts_with(u' ') && (rest.size() == 1 || IsRightToLeftChar(rest[1]));
}

}  // namespace

std::u16string GetBulletSigns(int list_kind) {
  constexpr std::u16string_view kBullets = u"\uF06C\uF06E\uF075\uF076\uF0D8\uF0FC\uF0B2\u2022\uF0A7";
  constexpr char16_t kPlainBullet = u'\u2022';
  if (!IsBulletKind(list_kind)) return {};
  const char16_t bullet = kBullets[list_kind - 2];
  if (bullet == kPlainBullet) return {bullet};
  return {bullet, pdf::WingdingsLookAlike(bullet & 0xFF), kPlainBullet};
}

std::u16string GetNumberLabelText(int list_kind, int number) {
  if (!IsNumberKind(list_kind)) return {};
  const NumberStyle style = NumberStyleOf(list_kind);
  std::u16string text(1, style.suffix);
  if (style.first_digit == u'0') ++number;
  do {
    text.insert(text.begin(), static_cast<char16_t>(style.first_digit + number % style.base));
    number /= style.base;
  } while (number > 0);
  return text;
}

size_t FindNumberLabel(int list_kind, std::u16string_view paragraph) {
  if (!IsNumberKind(list_kind)) return 0;
  const NumberStyle style = NumberStyleOf(list_kind);
  const auto end = std::ranges::find_if_not(paragraph, [&](char16_t unit) { return style.IsDigit(unit); });
  const bool is_label = end != paragraph.begin() && end != paragraph.end() && *end == style.suffix;
  return is_label ? static_cast<size_t>(end - paragraph.begin()) + 1 : 0;
}

std::u16string GetNextLabel(std::u16string_view label, std::u16string_view above) {
  std::u16string next(label);
  if (label.size() == 1 && !base::IsAsciiDigit(label[0])) return next;
  auto digit = std::find_if(next.rbegin(), next.rend(), [](char16_t c) { return base::IsAsciiDigit(c); });
  if (digit == next.rend()) {
    const std::u16string_view letters = LettersOf(label), letters_above = LettersOf(above);
    if (letters.empty()) return {};
    const char16_t first = letters[0];
    const bool follows_letter = letters_above.size() == 1 && letters_above[0] + 1 == first;
    const int number = ReadRomanNumber(letters);
    const bool is_roman = number > 0 && (letters.size() > 1 ||
                                         (!follows_letter && ReadRomanNumber(letters_above) + 1 == number));
    if (!is_roman && (letters.size() > 1 || first == u'z' || first == u'Z')) return {};
    const std::u16string counted = is_roman ? base::RomanNumeral(number + 1, CaseOf(first))
                                            : std::u16string(1, static_cast<char16_t>(first + 1));
    return next.replace(letters.data() - label.data(), letters.size(), counted);
  }
  for (; digit != next.rend() && base::IsAsciiDigit(*digit); ++digit) {
    if (*digit != u'9') {
      ++*digit;
      return next;
    }
    *digit = u'0';
  }
  next.insert(digit.base(), u'1');
  return next;
}

// ---- Lists of pages, which are text like any other ----

std::u16string CJXQ_Edit::GetItemLabel(int section) {
  const std::u16string label = GetPartedLabel(section);
  return label.empty() ? GetTouchingLabel(section) : label;
}

// A wide number may leave no room for a blank: "10.Questions" goes on from "9. Elections".
std::u16string CJXQ_Edit::GetTouchingLabel(int section) {
  const auto number_of = [&](int of) {
    const Place begin{of, 0, -1};
    const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    return text.substr(0, FindTouchingNumber(text));
  };
  if (section < 0 || section >= GetSectionCount()) return {};
  const std::u16string label = number_of(section), form = FormOf(label);
  std::u16string first = label;
  while (!first.empty() && --section >= 0) {
    const std::u16string above = GetPartedLabel(section);
    if (FormOf(above) == form) return GetNextLabel(above, {}) == first ? label : std::u16string();
    const std::u16string touching = above.empty() ? number_of(section) : std::u16string();
    if (touching.empty()) continue;
    first = GetNextLabel(touching, {}) == first ? touching : std::u16string();
  }
  return {};
}

// Returns the label that a gap parts from its text.
std::u16string CJXQ_Edit::GetPartedLabel(int section) {
  if (section < 0 || section >= GetSectionCount()) return {};
  const Place begin{section, 0, -1};
  const std::u16string paragraph = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  const int kind = text_.GetSecProps(section).value_or(CJXQPVT_SecProps{}).list_kind;
  const size_t length = FindNumberLabel(kind, paragraph), levels = FindSectionNumber(paragraph);
  // In a list made here, "3." and "5 pounds" touch.
  if (levels > 0 && (length == 0 || !HasWideGapBehind(section, length))) {
    const bool is_label = paragraph.substr(levels, 1) == u" " || HasWideGapBehind(section, levels);
    return is_label ? paragraph.substr(0, levels) : std::u16string();
  }
  if (length > 0) return paragraph.substr(0, length);
  if (!paragraph.empty() && GetBulletSigns(kind).find(paragraph[0]) != std::u16string::npos)
    return paragraph.substr(0, 1);
  const size_t gap = paragraph.find_first_of(kBlanks);
  const std::u16string label = paragraph.substr(0, gap);
  if (gap != std::u16string::npos && base::IsListLabel(label)) {
    const size_t text = paragraph.find_first_not_of(kBlanks, gap);
    const bool is_before_number = text != std::u16string::npos && IsNumberChar(paragraph[text]);
    if (gap > 1 || CanOpenItems(label[0], is_before_number)) return label;
  }
  if (label == u"o" && HasWideGapBehind(section, 1)) return label;  // a ring
  if (text_.HasNumberOnBullet(section) && std::ranges::all_of(label, base::IsAsciiDigit)) return label;
  // Japanese text follows its bullet without a blank.
  constexpr char16_t kMiddleDot = u'\u30FB';
  const bool has_bullet =
      !paragraph.empty() && (base::IsBulletOrBox(paragraph[0]) || paragraph[0] == kMiddleDot);
  return has_bullet ? paragraph.substr(0, 1) : std::u16string();
}

std::u16string CJXQ_Edit::GetLabelBelow(int section) {
  return GetNextLabel(GetItemLabel(section), GetItemLabel(section - 1));
}

// "2024." or a dash may as well begin a sentence; then no neighbour continues it, and only a blank follows.
bool CJXQ_Edit::IsListItem(int section) {
  const std::u16string label = GetItemLabel(section);
  if (label.empty()) return false;
  const int kind = text_.GetSecProps(section).value_or(CJXQPVT_SecProps{}).list_kind;
  if (kind != 0 && FindSectionNumber(label) == 0) return true;
  if (label.size() == 1 &&
      (base::IsBulletOrBox(label[0]) || IsBoxToTick(label[0]) || IsPrivateUseChar(label[0])))
    return true;
  if (HasWideGapBehind(section, label.size())) return true;
  const std::u16string next = GetLabelBelow(section);
  return !next.empty() && (next == GetItemLabel(section + 1) || GetLabelBelow(section - 1) == label);
}

bool CJXQ_Edit::HasWideGapBehind(int section, size_t label) {
  constexpr float kWidestBlank = 0.7f;  // in font sizes
  const std::vector<CJXQPVT_Word> words = LabelWords({section, 0, -1}, label + 2);
  if (words.size() < label + 2 || kBlanks.find(words.back().character) != kBlanks.npos) return false;
  const CJXQPVT_Word& last = words[label - 1];
  return words.back().x - last.x - last.width > kWidestBlank * last.font_size;
}

// The lines of an item may be paragraphs of their own. They stand below its text, and closer than items do.
int CJXQ_Edit::FindItemWith(int section) {
  constexpr float kLeastIndent = 1, kCloser = 0.1f;
  const auto first_line = [&](int of) {
    const std::vector<CJXQPVT_LineProps> lines = LinePropsOf(of);
    return lines.empty() ? CJXQPVT_LineProps() : lines[0];
  };
  int item = section;
  float farthest = 0;
  for (; item > 0 && GetItemLabel(item).empty(); --item)
    farthest = std::max(farthest, first_line(item).spacing);
  const bool is_in_item = item < section && IsListItem(item) && item > 0 &&
                          first_line(section).indent > first_line(item).indent + kLeastIndent &&
                          farthest < first_line(item).spacing - kCloser;
  return is_in_item ? item : section;
}

bool CJXQ_Edit::IsAtEmptyItem() {
  if (!IsRichText() || IsSelected() || caret_.section == 0) return false;
  const Place begin{caret_.section, 0, -1}, end = text_.GetSectionEndPlace(begin);
  const std::u16string paragraph = text_.GetText({begin, end}), label = GetItemLabel(caret_.section);
  return caret_ == end && !label.empty() && GetLabelBelow(FindItemWith(caret_.section - 1)) == label &&
         paragraph.find_first_not_of(kBlanks, label.size()) == paragraph.npos;
}

// There is text behind it where Enter has parted an item.
bool CJXQ_Edit::IsBehindOfferedLabel() const {
  return offered_label_ && !IsSelected() &&
         text_.GetText({text_.GetSectionBeginPlace(caret_), caret_}) == offered_label_->text;
}

// Whoever wants no more items presses Enter in an empty one, or BackSpace behind the label that was offered.
bool CJXQ_Edit::LeaveList() {
  const int section = caret_.section;
  const std::optional<OfferedLabel> offer = offered_label_;
  BeginGroupUndo();
  CountBack(section, offer, {GetItemLabel(section), GetItemLabel(FindItemWith(section - 1))});
  const bool done = ClearRange({{section, 0, -1}, caret_});
  EndGroupUndo();
  return done;
}

std::optional<CJXQPVT_WordPlace> CJXQ_Edit::FindTextOfItem(int section) {
  if (!IsRichText() || !IsListItem(section)) return std::nullopt;
  Place begin{section, 0, -1};
  const std::u16string paragraph = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  const size_t text = paragraph.find_first_not_of(kBlanks, GetItemLabel(section).size());
  if (text == paragraph.npos || HasLeader(paragraph)) return std::nullopt;
  begin.word += static_cast<int>(text);
  text_.UpdateWordPlace(begin);
  return begin;
}

bool CJXQ_Edit::IsBeforeTextOfItem() {
  if (IsSelected() || !undo_enabled_) return false;
  const std::optional<Place> text = FindTextOfItem(caret_.section);
  if (!text) return false;
  if (caret_.word < 0) return caret_.line == 0 && caret_.section > 0;
  // A label that touches the text is deleted like that.
  return caret_.word == text->word && kBlanks.find(text_.GetCharacter(caret_)) != kBlanks.npos;
}

bool CJXQ_Edit::TakeLabel(int section) {
  const std::optional<Place> text = FindTextOfItem(section);
  if (!text) return false;
  const Place begin{section, 0, -1};
  const std::vector<CJXQPVT_Word> words = LabelWords(begin, static_cast<size_t>(text->word) + 2);
  const std::vector<CJXQPVT_LineProps> lines = LinePropsOf(section);
  const CountedLabel label{GetItemLabel(section), GetItemLabel(FindItemWith(section - 1))};
  // Items may be indented as a whole, or go on below their label.
  constexpr float kSamePlace = 2;
  const CJXQPVT_Word& last = words[label.label.size() - 1];
  const float indent = words.back().x - words[0].x, end = last.x + last.width;
  const bool hangs = std::ssize(lines) > 1 ? lines[1].indent > lines[0].indent + indent - kSamePlace
                                           : words.back().x - end > kWiderThanBlank * words.back().font_size;
  const auto keep_place = [&](const Place& at) {
    if (!hangs || indent <= 0 || lines.empty()) return at;
    CJXQPVT_LineProps first = lines[0];
    first.indent += indent;
    SetLineProps(section, 0, first);
    return at;
  };
  BeginGroupUndo();
  const std::optional<ItemsBelow> below =
      FindItemsBelow(section, {GetNextLabel(label.label, label.above), label.label});
  if (below && !GoesOnElsewhere(below->next)) Renumber(below->items, label);
  const bool done = Replace({begin, *text}, keep_place, Fit::Grow).has_value();
  EndGroupUndo();
  return done;
}

// A new item has a label only where all below it can be counted on.
std::optional<CJXQ_Edit::Replacement> CJXQ_Edit::BeginParagraph(const Insert& insert, bool undo) {
  BeginGroupUndo();
  // Behind a text of a row, a new line begins below it and leaves the next ones in their row.
  std::optional<float> column;
  const std::vector<pdf::TextBeforeGap> row = pdf::FindTextsBeforeGaps(text_, caret_);
  const auto text = std::ranges::find(row, caret_, &pdf::TextBeforeGap::end);
  if (!IsSelected() && text != row.end()) {
    column = text->begin - text_.GetPlateRect().left;
    MoveCaretTo(text_.GetSectionEndPlace(caret_));
  }
  if (IsSelected() && IsListItem(FindItemWith(GetSelectWordRange().begin.section)))
    ClearRange(GetSelectWordRange());
  const int item = FindItemWith(caret_.section);
  std::vector<CJXQPVT_Word> label;
  std::vector<int> items;
  if (!IsSelected() && undo) label = LabelForNewItem(caret_);
  if (!label.empty()) {
    const std::u16string above = GetItemLabel(item), next = GetLabelBelow(item);
    const std::optional<ItemsBelow> below = FindItemsBelow(item, {next, above});
    if (below && !GoesOnElsewhere(below->next)) {
      items = below->items;
      Renumber(items, {GetNextLabel(next, above), next});
    } else {
      label.clear();
    }
  }
  const auto insert_with_label = [&](const Place& at) {
    const Place begin = InsertItemLabel(FindItemWith(at.section), insert(at), label);
    if (std::vector<CJXQPVT_LineProps> lines = LinePropsOf(begin.section);
        column && label.empty() && !lines.empty()) {
      lines[0].indent = *column;
      SetLineProps(begin.section, 0, lines[0]);
    }
    return begin;
  };
  const auto done = Replace(SelectionOrCaret(), insert_with_label, Fit::Shrink, undo);
  EndGroupUndo();
  if (done && !label.empty()) {
    OfferedLabel offer{.section = caret_.section, .counted_on = items.size()};
    for (const CJXQPVT_Word& word : label) offer.text += word.character;
    offered_label_ = std::move(offer);
  }
  return done;
}

// Other lists may stand among the items. Their sections may not: "2.1" does not belong to a new item 3.
std::optional<CJXQ_Edit::ItemsBelow> CJXQ_Edit::FindItemsBelow(int section, CountedLabel next) {
  ItemsBelow below{.items = {}, .next = std::move(next)};
  const std::u16string form = FormOf(WithoutSpareDot(below.next.label));
  if (below.next.label == below.next.above) return below;  // bullets
  for (int i = section + 1; i < GetSectionCount(); ++i) {
    const std::u16string label = GetItemLabel(i), form_of_label = FormOf(WithoutSpareDot(label));
    if (label.empty()) continue;
    if (WithoutSpareDot(label) == WithoutSpareDot(below.next.label)) {
      below.items.push_back(i);
      below.next = {GetNextLabel(label, below.next.above), label};
      if (below.next.label.empty()) return std::nullopt;
    } else if (form_of_label == form) {
      break;
    } else if (form_of_label.starts_with(u"0.0") && form.starts_with(u'0') &&
               form_of_label.size() > form.size()) {
      return std::nullopt;
    }
  }
  return below;
}

bool CJXQ_Edit::GoesOnElsewhere(const CountedLabel& next) {
  return next.label != next.above && operation_notify_enabled_ && operation_notify_ &&
         operation_notify_->ListGoesOnElsewhere(next.label, next.above);
}

void CJXQ_Edit::Renumber(const std::vector<int>& items, CountedLabel next) {
  const pdf::CaretState caret = GetCaretState();
  std::vector<size_t> sizes;  // once the items above have new numbers, some are no labels any more
  for (const int item : items) sizes.push_back(GetItemLabel(item).size());
  for (size_t i = 0; i < items.size(); ++i) {
    const Place begin{items[i], 0, -1};
    const std::u16string paragraph = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    if (FindSectionNumber(next.label) > 0) {
      if (EndsWithSpareDot(next.label)) next.label.pop_back();
      if (EndsWithSpareDot(paragraph.substr(0, sizes[i]))) next.label += u'.';
    }
    std::vector<CJXQPVT_Word> label = LabelWords(begin, sizes[i]);
    const Range range{begin, label.back().place};
    const float old_width = WidthInFonts(label);
    Relabel(label, sizes[i], next.label);
    const int list_kind = text_.GetSecProps(items[i]).value_or(CJXQPVT_SecProps{}).list_kind;
    if (list_kind == 0 && FindTouchingNumber(paragraph) == sizes[i]) KeepWidth(label, old_width);
    Replace(
        range, [&](const Place& at) { return InsertRecords(at, label); }, Fit::None);
    SetCaretState(caret);
    next = {GetNextLabel(next.label, next.above), next.label};
  }
  if (!items.empty()) NotifyCaret();  // what is typed next looks like the text there, not like a number
}

// "B." goes on from "A.", and "Art. 2" from "Art. 1", whatever stands between them.
bool CJXQ_Edit::GoesOnFromAbove(std::u16string_view label, int section) {
  if (base::MajorClassOf(label.back()) == base::MajorClass::Letter) return false;
  while (--section >= 0) {
    const Place begin{section, 0, -1};
    const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    const std::u16string_view word = FirstWordOf(text);
    if (!word.empty() && (word == label || GetNextLabel(word, {}) == label)) return true;
  }
  return false;
}

// A label that somebody types or pastes takes the place of the offered one, and the gap behind that.
void CJXQ_Edit::PreferTypedLabel(const OfferedLabel& offer) {
  const auto text_of = [&](int section) {
    const Place begin{section, 0, -1};
    return text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  };
  const std::u16string item = text_of(offer.section), label(FirstWordOf(offer.text));
  if (!undo_enabled_ || !item.starts_with(offer.text)) return;
  const std::u16string_view text = std::u16string_view(item).substr(offer.text.size());
  const bool has_gap = label.size() < offer.text.size();
  const bool is_bullet_again = !has_gap && label.size() == 1 && text.starts_with(label);
  const std::u16string_view typed = is_bullet_again ? text.substr(0, 1) : FirstWordOf(text);
  if (typed.empty() || (typed.size() == text.size() && !is_bullet_again)) return;  // it may go on
  // Whoever lists floors or dates begins all items with a number.
  const int other = FindItemWith(offer.section - 1);
  const std::u16string above = GetItemLabel(other), text_above = text_of(other).substr(above.size());
  if (IsLabelToo(FirstWordOf(WithoutBlanksBefore(text_above)), above, GetItemLabel(other - 1))) return;
  if (!IsLabelToo(typed, label, above) && !GoesOnFromAbove(typed, offer.section)) return;

  const size_t gap_end = offer.text.size(), typed_end = gap_end + typed.size(),
               end = typed_end + (is_bullet_again ? 0 : 1);
  const std::vector<CJXQPVT_Word> words = LabelWords({offer.section, 0, -1}, end);
  if (words.size() < end) return;
  const bool is_same = typed == label || (typed.size() == 1 && base::IsBullet(typed[0]) &&
                                          (base::IsBullet(label[0]) || IsPrivateUseChar(label[0])));
  std::vector<CJXQPVT_Word> kept;
  const auto keep = [&](size_t first, size_t last) {
    kept.insert(kept.end(), words.begin() + static_cast<int>(first), words.begin() + static_cast<int>(last));
  };
  is_same ? keep(0, label.size()) : keep(gap_end, typed_end);
  has_gap || is_same ? keep(label.size(), gap_end) : keep(typed_end, end);

  const int caret = GetCaretIndex() - static_cast<int>(end - kept.size());
  BeginGroupUndo();
  if (!is_same) CountBack(caret_.section, offer, {label, above});
  Replace(
      {{offer.section, 0, -1}, words.back().place}, [&](const Place& at) { return InsertRecords(at, kept); },
      Fit::Grow);
  EndGroupUndo();
  offered_label_.reset();
  SetCaretByIndex(caret);
}

// The items that were counted on when the label was offered get their old numbers.
void CJXQ_Edit::CountBack(int section, const std::optional<OfferedLabel>& offer, const CountedLabel& label) {
  const std::optional<ItemsBelow> below =
      FindItemsBelow(section, {GetNextLabel(label.label, label.above), label.label});
  if (!below) return;
  std::vector<int> items = below->items;
  if (offer) items.resize(std::min(items.size(), offer->counted_on));
  Renumber(items, label);
}

bool CJXQ_Edit::LeaveDrawnList() {
  const int section = caret_.section;
  const void* const bullet = text_.GetDrawnBullet(section);
  const bool is_at_text =
      caret_.word < 0 && text_.GetSectionEndPlace(caret_) != caret_ && !text_.HasNumberOnBullet(section);
  if (!bullet || !is_at_text || IsSelected() || text_.GetDrawnBullet(section - 1) != bullet) return false;
  ChangeSections({section}, [&](int at) {
    text_.SetDrawnBullet(at, nullptr);
    return true;
  });
  ShowChange();
  return true;
}

// ---- Deleted items ----

// Returns the first item that goes with a range; its text may have gone before.
std::optional<CJXQ_Edit::DeletedItem> CJXQ_Edit::FindDeletedItem(const Range& range) {
  const auto is_end = [&](const Place& place) { return place == text_.GetSectionEndPlace(place); };
  const auto has_only_label = [&](int section) {
    const Place begin{section, 0, -1};
    const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    return text.find_first_not_of(kBlanks, GetItemLabel(section).size()) == text.npos;
  };
  int first = range.begin.section, last = range.end.section;
  const bool from_head = range.begin.word < 0, to_end = is_end(range.end);
  bool keeps_paragraph = false;
  if ((from_head && to_end) || (first == last && has_only_label(first))) {
    keeps_paragraph = true;
  } else if (from_head && range.end.word < 0) {
    --last;
  } else if (to_end && is_end(range.begin)) {
    ++first;
  } else {
    return std::nullopt;
  }
  if (deleted_item_ && deleted_item_->section == first && first == last) {
    DeletedItem item = *deleted_item_;
    item.keeps_paragraph = keeps_paragraph;
    return item;
  }
  while (first < last && !IsListItem(first)) ++first;
  const Place begin{first, 0, -1};
  if (!IsListItem(first) || HasLeader(text_.GetText({begin, text_.GetSectionEndPlace(begin)})))
    return std::nullopt;
  const std::u16string label = GetItemLabel(first), above = GetItemLabel(first - 1);
  DeletedItem item{.section = last,
                   .label = {label, above},
                   .next = {GetNextLabel(label, above), label},
                   .keeps_paragraph = keeps_paragraph};
  const std::optional<ItemsBelow> below = FindItemsBelow(first, item.next);
  if (!below) return std::nullopt;
  for (const int other : below->items) {
    if (other <= last) item.next = {GetNextLabel(item.next.label, item.next.above), item.next.label};
  }
  return item;
}

bool CJXQ_Edit::DeleteText(Range range, Fit fit, const std::function<void()>& report) {
  text_.UpdateWordPlace(range.begin);
  text_.UpdateWordPlace(range.end);
  std::optional<DeletedItem> item;
  if (IsRichText() && undo_enabled_ && !range.IsEmpty()) item = FindDeletedItem(range);
  const bool counts_on = item && !item->keeps_paragraph;
  if (counts_on) {
    BeginGroupUndo();
    const std::optional<ItemsBelow> below = FindItemsBelow(item->section, item->next);
    if (below && !GoesOnElsewhere(below->next)) Renumber(below->items, item->label);
  }
  const bool done = Replace(range, nullptr, fit).has_value();
  if (done) report();
  if (counts_on) EndGroupUndo();
  if (done && item && item->keeps_paragraph) {
    item->section = caret_.section;
    deleted_item_ = std::move(item);
  }
  return done;
}

// Returns the first `count` words of a paragraph.
std::vector<CJXQPVT_Word> CJXQ_Edit::LabelWords(const Place& begin, size_t count) {
  std::vector<CJXQPVT_Word> words;
  auto it = text_.GetIterator();
  it.SetAt(begin);
  while (words.size() < count && it.NextWord() && it.GetAt().section == begin.section) {
    if (const std::optional<CJXQPVT_Word> word = it.GetWord()) words.push_back(*word);
  }
  return words;
}

// Gives words that begin with a label another one, which looks the same.
void CJXQ_Edit::Relabel(std::vector<CJXQPVT_Word>& words, size_t old_size, std::u16string_view label) {
  const CJXQPVT_Word first = words[0];
  if (label.size() > old_size) words.insert(words.begin(), label.size() - old_size, first);
  if (label.size() < old_size) words.erase(words.begin(), words.begin() + (old_size - label.size()));
  for (size_t i = 0; i < label.size(); ++i) {
    CJXQPVT_Word& word = words[i];
    if (word.character == label[i]) continue;
    word.character = word.code_point = label[i];
    word.props.char_code = pdf::kNoCharCode;
    word.props.on_page.glyph = 0;
    // A subset may have all numbers of a list but the next one.
    int& asked = word.props.requested_font_index;
    if (asked < 0) asked = word.props.font_index;
    const int font = GetFontMap() ? GetFontMap()->GetLetterFontIndex(label[i], asked) : -1;
    if (font >= 0) word.props.font_index = font;
    if (word.props.font_index == asked) asked = -1;
  }
}

// Text that touches its number stays in place when that gets shorter: "10.Figs" becomes "9. Figs".
void CJXQ_Edit::KeepWidth(std::vector<CJXQPVT_Word>& label, float width) {
  CJXQPVT_WordProps& last = label.back().props;
  last.extra_advance = std::max(last.extra_advance + width - WidthInFonts(label), 0.0f);
}

// Whether a row holds several items, as "11. Tea    12. Figs" does.
bool CJXQ_Edit::HasBehindGap(int section, std::u16string_view label) {
  const Place begin{section, 0, -1};
  const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  const size_t found = text.find(u' ' + std::u16string(label) + u' ');
  if (label.size() < 2 || found == text.npos) return false;
  const std::vector<CJXQPVT_Word> words = LabelWords(begin, found + 2);
  const auto last = std::find_if(words.rbegin() + 1, words.rend(),
                                 [](const CJXQPVT_Word& word) { return word.character != u' '; });
  return words.size() == found + 2 && last != words.rend() &&
         words.back().x - last->x - last->width > words.back().font_size;
}

// Returns the label and the gap behind it for an item that is begun at this place.
std::vector<CJXQPVT_Word> CJXQ_Edit::LabelForNewItem(const Place& at) {
  const int item = FindItemWith(at.section);
  if (!IsRichText() || !IsListItem(item)) return {};
  const std::u16string label = GetItemLabel(item), next = GetLabelBelow(item);
  const Place begin{item, 0, -1};
  const std::u16string text =
      text_.GetText({begin, item == at.section ? at : text_.GetSectionEndPlace(begin)});
  const size_t size =
      std::min(text.find_first_not_of(kBlanks, std::min(label.size(), text.size())), text.size());
  std::vector<CJXQPVT_Word> words = LabelWords(begin, size + 1);
  if (next.empty() || size < label.size() || words.size() < label.size() || HasBehindGap(item, next))
    return {};
  std::optional<CJXQPVT_Word> behind;
  if (words.size() > size) {
    behind = words.back();
    words.pop_back();
    // The item may begin with words in bold; its last ones tell how text goes on.
    Place end = at;  // before the blanks with which many lines end
    std::optional<CJXQPVT_Word> last = GetWordAt(end);
    while (last && last->character == u' ' && end.word > 0)
      last = GetWordAt({end.section, end.line, --end.word});
    const bool is_text =
        last && last->character != u' ' && last->props.script_kind == pdf::ScriptKind::Normal;
    if (is_text && (item != at.section || end.word >= static_cast<int>(size))) behind->props = last->props;
  }
  const float start = words[0].x;
  Relabel(words, label.size(), next);
  if (behind && words.size() > next.size()) FitGapBehindLabel(words, next.size(), start, *behind);
  return words;
}

float CJXQ_Edit::WidthInFonts(std::span<const CJXQPVT_Word> words) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  float width = 0;
  for (const CJXQPVT_Word& word : words) {
    const CJXQPVT_WordProps& props = word.props;
    const pdf::FontPtr font = fonts ? fonts->GetFontByIndex(props.font_index) : nullptr;
    const uint32_t code = font && props.char_code == pdf::kNoCharCode
                              ? fonts->GetCharCodeInFont(props.font_index, word.character)
                              : props.char_code;
    const int advance = font && code != pdf::kNoCharCode ? font->GetCharAdvance(code) : 0;
    width += static_cast<float>(advance) * props.font_size / 1000 *
                 static_cast<float>(std::abs(props.horz_scale)) / 100 +
             props.extra_advance;
  }
  return width;
}

std::optional<CJXQ_Edit::NumberOfItem> CJXQ_Edit::FindNumber(int section) {
  constexpr size_t kLongest = 24;  // with the blanks behind it
  const std::vector<CJXQPVT_Word> words = LabelWords({section, 0, -1}, kLongest);
  const auto is_blank = [](const CJXQPVT_Word& word) { return word.character == u' '; };
  const auto blank = std::ranges::find_if(words, is_blank);
  const auto text = std::find_if_not(blank, words.end(), is_blank);
  std::u16string label;
  for (auto word = words.begin(); word != blank; ++word) label += word->character;
  const bool is_number = label.find_first_not_of(u"0123456789.()") == label.npos;
  if (text == words.end() || label.empty() || !(is_number || (label.size() > 1 && base::IsListLabel(label))))
    return std::nullopt;
  NumberOfItem number{.size = static_cast<int>(label.size()), .text = static_cast<int>(text - words.begin())};
  for (auto word = words.begin(); word != text; ++word) {
    const float width = text_.GetWordWidth(*word);
    number.width += width;
    if (word >= blank) number.gap += width / text->font_size;
  }
  return number;
}

std::optional<CJXQ_Edit::NumberOfItem> CJXQ_Edit::FindNumberAround(const Range& range) {
  constexpr float kHangs = 0.7f;  // of the way to the text
  if (!IsRichText() || range.begin.section != range.end.section) return std::nullopt;
  const std::optional<NumberOfItem> number = FindNumber(range.begin.section);
  if (!number || range.end.word >= number->size) return std::nullopt;
  const std::vector<CJXQPVT_LineProps> lines = LinePropsOf(range.begin.section);
  // Behind numbers of different widths, only texts with a place of their own stand below each other.
  const auto stands_below = [&](int section) {
    constexpr float kSamePlace = 0.5f, kOtherWidth = 0.1f;  // the latter in font sizes
    const std::optional<NumberOfItem> other = section >= 0 ? FindNumber(section) : std::nullopt;
    const std::vector<CJXQPVT_LineProps> first = LinePropsOf(section);
    return other && !first.empty() && !lines.empty() && std::abs(other->gap - number->gap) > kOtherWidth &&
           std::abs(first[0].indent + other->width - lines[0].indent - number->width) < kSamePlace;
  };
  const bool has_place = lines.size() > 1
                             ? lines[1].indent - lines[0].indent > kHangs * number->width
                             : number->gap > kWiderThanBlank || stands_below(range.begin.section - 1) ||
                                   stands_below(range.begin.section - 2);  // the next one is deleted
  return has_place ? number : std::nullopt;
}

void CJXQ_Edit::FitGapBehindNumber(int section, float width) {
  constexpr float kLeastGap = 0.2f;  // in font sizes
  const std::optional<NumberOfItem> number = FindNumber(section);
  if (!number) return;
  CJXQPVT_Word blank = LabelWords({section, 0, -1}, static_cast<size_t>(number->text)).back();
  const float growth = number->width - width;
  const float taken = std::min(growth, std::max(number->gap - kLeastGap, 0.0f) * blank.font_size);
  blank.props.extra_advance -= taken;
  blank.props.style_flags |= pdf::word_style::kFixedWidth;
  const Place before{section, 0, number->text - 2};
  text_.DeleteWords({before, {section, 0, number->text - 1}});
  InsertRecords(before, {blank});
  std::vector<CJXQPVT_LineProps> lines = LinePropsOf(section);
  lines[0].indent -= growth - taken;
  if (growth > taken) SetLineProps(section, 0, lines[0]);
}

void CJXQ_Edit::FitGapBehindLabel(std::vector<CJXQPVT_Word>& words, size_t label, float start,
                                  const CJXQPVT_Word& text) {
  constexpr float kLeastGap = 0.2f;  // in font sizes
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  if (words[label].character != u' ') return;  // an ideographic one is as wide in any text
  const CJXQPVT_WordProps& old = words[label].props;
  const bool looks_alike = old.font_index == text.props.font_index && old.font_size == text.props.font_size &&
                           old.fill_color == text.props.fill_color;
  const CJXQPVT_Word& last = words[label - 1];
  if (!fonts || (looks_alike && text.x - last.x - last.width < text.font_size / 2)) return;
  if (text.x < start) return;  // text that runs to the left
  const float gap =
      std::max(text.x - start - WidthInFonts(std::span(words).first(label)), kLeastGap * text.font_size);
  words.resize(label + 1);
  CJXQPVT_WordProps& props = words.back().props;
  props = pdf::LookOf(text.props);
  props.extra_advance = 0;  // for the width of the blank itself
  props.extra_advance = std::max(gap - WidthInFonts(std::span(words).last(1)), 0.0f);
  props.style_flags |= pdf::word_style::kFixedWidth;
}

// Returns the spacing with which a line stands as far below another one as the model does. Bullets of another
// font make their line higher.
static float SpacingLike(const CJXQPVT_LineProps& model, const CJXQPVT_LineHeight& line) {
  if (!model.height.IsKnown() || !line.IsKnown()) return model.spacing;
  const float to_baseline =
      (model.height.ascent - model.height.descent) * model.spacing + model.height.ascent;
  return (to_baseline - line.ascent) / (line.ascent - line.descent);
}

CJXQPVT_WordPlace CJXQ_Edit::InsertItemLabel(int item_above, const Place& place,
                                             const std::vector<CJXQPVT_Word>& label) {
  if (label.empty() || place.section == item_above) return place;
  // The new item begins where the one above does, and is as far from it as the closest neighbours are.
  const std::vector<CJXQPVT_LineProps> above = LinePropsOf(item_above),
                                       below = LinePropsOf(place.section + 1);
  const std::vector<CJXQPVT_LineProps> lines = text_.GetSectionLook(place.section).line_props;
  if (!above.empty() && !lines.empty()) {
    CJXQPVT_LineProps first = lines[0];
    first.indent = above[0].indent;
    const bool has_next = !below.empty() && IsListItem(place.section + 1);
    if (item_above > 0) first.spacing = SpacingLike(above[0], first.height);
    if (has_next) {
      const float spacing = SpacingLike(below[0], first.height);
      first.spacing = item_above > 0 ? std::min(first.spacing, spacing) : spacing;
    }
    SetLineProps(place.section, 0, first);
    std::optional<CJXQPVT_SecProps> props = text_.GetSecProps(place.section);
    // Without a distance in common, each line has its own.
    constexpr float kNone = 1e-6f;
    const bool has_common = props && (props->inner_spacing || std::abs(props->line_spacing) > kNone);
    if (props && (has_common || lines.size() == 1)) {
      if (!props->inner_spacing)
        props->inner_spacing = has_common         ? props->line_spacing
                               : above.size() > 1 ? above[1].spacing
                                                  : lines[0].spacing;
      props->line_spacing = first.spacing;
      text_.SetSecProps(place.section, *props);
    }
  }
  return InsertRecords(place, label);
}

// ---- Lists made here ----

// A label is text like any other, and somebody may have erased it or typed over it. The gap behind it, which
// only labels have, tells it apart. `page_label` is the length of one that the page brought, which has a
// blank.
float CJXQ_Edit::RemoveLabel(int section, int list_kind, size_t page_label) {
  const Place begin{section, 0, -1};
  const std::u16string paragraph = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  const bool has_bullet =
      !paragraph.empty() && GetBulletSigns(list_kind).find(paragraph[0]) != paragraph.npos;
  size_t length = IsBulletKind(list_kind) ? has_bullet : FindNumberLabel(list_kind, paragraph);
  const bool has_blank = length > 0 && HasBlankBehindLabel(paragraph, length);
  length += has_blank;
  if (page_label > 0) length = std::min(paragraph.find_first_not_of(u' ', page_label), paragraph.size());
  float width = 0, gap = 0;
  auto it = text_.GetIterator();
  it.SetAt(begin);
  for (size_t found = 0; found < length && it.NextWord();) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;  // in a narrow box the label goes on in the next line
    width += word->width;
    gap = page_label > 0 ? word->width : word->props.extra_advance;
    ++found;
  }
  if (gap <= 0) return 0;
  text_.DeleteWords({begin, it.GetAt()});
  return has_blank ? 0 : width;
}

float CJXQ_Edit::InsertLabel(int section, int list_kind, int number) {
  IJXQ_Edit_FontMap* const fonts = GetFontMap();
  const bool is_bullet = IsBulletKind(list_kind);
  std::u16string label = is_bullet ? GetBulletSigns(list_kind) : GetNumberLabelText(list_kind, number);
  if (!fonts || label.empty()) return 0;

  Place at{section, 0, -1};
  auto it = text_.GetIterator();
  it.SetAt(at);
  const std::optional<CJXQPVT_Word> first =
      it.NextWord() && it.GetAt().section == section ? it.GetWord() : std::nullopt;
  constexpr float kUsualSize = 12;
  CJXQPVT_WordProps props = first ? pdf::LookOf(first->props) : CJXQPVT_WordProps{.font_size = kUsualSize};
  if (is_bullet) {
    const int text_font = props.font_index;
    const pdf::FontPtr symbols = fonts->GetSymbolFont();
    props.font_index = symbols ? fonts->GetOrAddFont(symbols) : -1;
    const auto is_shown = [&](char16_t sign) {
      if (fonts->GetCharCodeInFont(props.font_index, sign) != pdf::kNoCharCode) return true;
      const int other = fonts->GetCharFontIndex(sign, pdf::FontCharset::kDefault, text_font);
      if (fonts->GetCharCodeInFont(other, sign) == pdf::kNoCharCode) return false;
      props.font_index = other;
      return true;
    };
    const auto sign = std::ranges::find_if(label, is_shown);
    if (sign == label.end()) return 0;
    label = *sign;
  } else if (!first) {
    props.font_index = fonts->GetTextFontIndex(label, fonts->DefaultFontIndex());
  }

  props.style_flags |= pdf::word_style::kListLabel;
  const bool has_blank = first && IsRightToLeftChar(first->character);
  float total = 0, gap = 0;
  const int label_font = props.font_index;
  for (const char16_t unit : label) {
    props.font_index = label_font;
    props.char_code = fonts->GetCharCodeInFont(label_font, unit);
    if (props.char_code == pdf::kNoCharCode && !is_bullet) {
      props.font_index = fonts->GetFallbackFontIndex(unit);
      props.char_code = fonts->GetCharCodeInFont(props.font_index, unit);
    }
    const pdf::FontPtr font = fonts->GetFontByIndex(props.font_index);
    if (!font || props.char_code == pdf::kNoCharCode) continue;
    const float width = static_cast<float>(font->GetCharAdvance(props.char_code)) * props.font_size / 1000;
    const bool is_suffix = !is_bullet && unit == label.back();
    gap = is_bullet ? width : is_suffix ? 3 * width : 0;  // the text keeps its distance
    props.extra_advance = has_blank ? 0 : gap;
    total += width + gap;
    at = text_.InsertWord(at, {.character = unit, .charset = pdf::FontCharset::kAnsi, .props = &props});
  }
  if (has_blank && gap > 0) {
    props.char_code = pdf::kNoCharCode;
    props.extra_advance = gap;
    props.style_flags |= pdf::word_style::kFixedWidth;
    text_.InsertWord(at, {.character = u' ', .charset = pdf::FontCharset::kAnsi, .props = &props});
  }
  return has_blank ? 0 : total;  // the label may stand at the other end of the line
}

void CJXQ_Edit::SetBulletsOrList(int list_kind, int first_number) {
  if (!IsReady() || !IsRichText()) return;
  const Range all = GetWholeWordRange();
  pdf::TextSlice before;
  if (undo_enabled_) before = text_.CopyText(all);
  const pdf::CaretState caret = GetCaretState();
  pdf::TypesetState before_change = text_.GetTypesetState();

  std::vector<size_t> page_labels;
  for (int i = 0; i < GetSectionCount(); ++i) {
    const std::u16string label = IsListItem(i) ? GetItemLabel(i) : std::u16string();
    const Place begin{i, 0, -1};
    const bool has_blank =
        text_.GetText({begin, text_.GetSectionEndPlace(begin)}).substr(0, label.size() + 1).ends_with(u' ');
    page_labels.push_back(has_blank ? label.size() : 0);
  }

  BeginGroupUndo();
  const auto label_section = [&](int section) {
    CJXQPVT_SecProps props = text_.GetSecProps(section).value_or(CJXQPVT_SecProps{});
    const int old_length = text_.GetSectionEndPlace({section, 0, -1}).word;
    const float old_width = RemoveLabel(section, props.list_kind, page_labels[section]);
    const float growth = InsertLabel(section, list_kind, first_number + section) - old_width;
    const int added = text_.GetSectionEndPlace({section, 0, -1}).word - old_length;
    for (Place* const place : {&caret_, &selection_begin_, &selection_end_}) {
      if (place->section == section) place->word = std::max(place->word + added, -1);
    }
    // The other lines begin where the text of the first does.
    std::vector<CJXQPVT_LineProps> lines = LinePropsOf(section);
    for (int i = 1; i < std::ssize(lines); ++i) {
      lines[i].indent += growth;
      SetLineProps(section, i, lines[i]);
    }
    props.list_kind = list_kind;
    return text_.SetSecProps(section, props);
  };
  ChangeSections({0}, label_section);  // the first one's properties are no part of a piece of text
  for (int section = 1; section < GetSectionCount(); ++section) label_section(section);
  RelayoutAll();
  if (undo_enabled_) {
    AddEditUndoItem(std::make_unique<pdf::TextChange>(*this, std::move(before_change), all.begin,
                                                      std::move(before), text_.CopyText(GetWholeWordRange()),
                                                      caret, GetCaretState()));
  }
  EndGroupUndo();
  Paint();
}
