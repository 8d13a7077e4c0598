/*
 * Makes, recognizes and continues the labels of list items, whether a list kind supplies them or
 * somebody typed them into the text. The free functions work on strings alone, while the CJXQ_Edit
 * methods apply them to paragraphs and also measure gaps, indents and spacing. A paragraph's label
 * is first sought before a gap, then as a number touching its text, and is then weighed against
 * its neighbours to tell an item from a sentence. GetNextLabel links these steps: two labels
 * belong together when it turns one into the other.
 */
#include "pdf/edit/list_labels.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/roman_numerals.h"
#include "base/text/list_label.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/edit.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/font/fonts/wingdings.h"

namespace {

struct NumberStyle {
  int base;
  char16_t first_digit, suffix;

  bool IsDigit(char16_t unit) const { return unit >= first_digit && unit < first_digit + base; }
};

// Valid for kinds 13 to 18 only, so callers check IsNumberKind first. Kind 16, for example, picks
// index 3: decimal digits closed by a bracket.
NumberStyle NumberStyleOf(int list_kind) {
  constexpr NumberStyle kStyles[] = {{10, u'0', u'.'}, {26, u'a', u'.'}, {26, u'A', u'.'},
                                     {10, u'0', u')'}, {26, u'a', u')'}, {26, u'A', u')'}};
  return kStyles[list_kind - 13];
}

// Yields the first run of ASCII letters, "iv" for "(iv)", or an empty view. It points into the
// label, and GetNextLabel relies on that to compute where the letters stand.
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
    // Spelling out each number and comparing accepts only the exact form that RomanNumeral writes.
    // The first letter sets the case, so "Iv" matches nothing.
    if (base::RomanNumeral(number, CaseOf(text[0])) == text) return number;
  }
  return 0;
}

// Digits are left out, which keeps FindTouchingNumber from taking the "3." of "3.5" for a label.
bool CanOpenText(char16_t sign) {
  const base::CharClass kind = GetCharClass(sign);
  return base::MajorClassOf(sign) == base::MajorClass::Letter || kind == base::CharClass::OpenPunctuation ||
         kind == base::CharClass::InitialQuote;
}

// "1." and "3.1", but not "11.".
bool IsFirstNumber(std::u16string_view label) {
  const size_t last = label.find_last_of(u"0123456789");
  return last != label.npos && label[last] == u'1' && (last == 0 || !base::IsAsciiDigit(label[last - 1]));
}

bool IsBoxToTick(char16_t sign) {
  constexpr std::u16string_view kBoxes = u"\u2610\u25FB\u274F\u2750\u2751\u2752";
  return kBoxes.find(sign) != kBoxes.npos;
}

}  // namespace

namespace pdf {

std::u16string LabelForm(std::u16string_view label) {
  std::u16string form;
  for (const char16_t unit : label) {
    const char16_t sign = base::IsAsciiDigit(unit)   ? u'0'
                          : base::IsAsciiLower(unit) ? u'a'
                          : base::IsAsciiUpper(unit) ? u'A'
                                                     : unit;
    const bool goes_on = base::IsAsciiDigit(unit) || base::IsAsciiLetter(unit);
    // A run of digits, or of letters in one case, shrinks to one sign, but punctuation is kept in
    // full: "12.10" becomes "0.0" and "..." stays as it is.
    if (!goes_on || !form.ends_with(sign)) form += sign;
  }
  return form;
}

char16_t LabelKind(std::u16string_view label) {
  if (std::ranges::any_of(label, base::IsAsciiDigit)) return u'0';
  const std::u16string_view letters = LettersOf(label);
  // GetNextLabel repeats a single sign unchanged, so a bare "o" counts as a bullet, while "a." has
  // a successor and counts as a letter.
  if (letters.empty() || GetNextLabel(label, {}) == label) return u'*';
  return base::IsAsciiUpper(letters[0]) ? u'A' : u'a';
}

size_t FindSectionNumber(std::u16string_view paragraph) {
  const size_t end = std::min(paragraph.find_first_not_of(u"0123456789."), paragraph.size());
  // At least two numbers are needed: "2.1" gives 3, but "2." has the form "0." and gives 0.
  return LabelForm(paragraph.substr(0, end)).starts_with(u"0.0") ? end : 0;
}

bool EndsWithSpareDot(std::u16string_view label) {
  // The dot of "8." is no spare one, because a single number is not a section number.
  return label.ends_with(u'.') && FindSectionNumber(label) == label.size();
}
std::u16string_view WithoutSpareDot(std::u16string_view label) {
  return label.substr(0, label.size() - EndsWithSpareDot(label));
}

size_t FindTouchingNumber(std::u16string_view paragraph) {
  const size_t suffix = std::min(paragraph.find_first_not_of(u"0123456789"), paragraph.size());
  // For "10.Questions" the suffix is at 2 and the text starts at 3. The inner min matters for a
  // paragraph of digits alone, where suffix + 1 would lie past the end and substr would throw.
  const std::u16string_view text = paragraph.substr(std::min(suffix + 1, paragraph.size()));
  const bool is_label =
      !text.empty() && base::IsListLabel(paragraph.substr(0, suffix + 1)) && CanOpenText(text[0]);
  return is_label && suffix > 0 ? suffix + 1 : 0;
}

bool IsLabelToo(std::u16string_view word, std::u16string_view label, std::u16string_view label_above) {
  const std::u16string form = LabelForm(word);
  // A single sign must equal the label itself, since sharing a form says too little: any one digit
  // has the form "0".
  if (word == label || (word.size() > 1 && form == LabelForm(label))) return true;
  if (word.size() == 1 && !base::IsAsciiDigit(word[0]))
    return base::CanOpenItems(word[0], /*is_before_number=*/false);
  // One capital with a dot may be an initial, so only longer Roman numbers such as "IV." pass,
  // unless the item's own label had the same form and was matched above.
  if (form == u"A.") return word.size() > 2 && ReadRomanNumber(LettersOf(word)) > 0;
  // A lone small letter must be one that starts a list; "b." is taken for text.
  if (form == u"a." && word.size() == 2) return word == u"a." || word == u"i.";
  if (FindSectionNumber(word) > 0) {  // "2.1" below "2."
    // Trailing dots go before ".1" is added, so "2." and "2" both lead to "2.1". An empty label
    // above leaves ".1", which no section number equals.
    std::u16string first(label_above.substr(0, label_above.find_last_not_of(u'.') + 1));
    first += u".1";
    return word == first || word == first + u'.';
  }
  return base::IsListLabel(word);
}

}  // namespace pdf

std::u16string GetBulletSigns(int list_kind) {
  constexpr std::u16string_view kBullets = u"\uF06C\uF06E\uF075\uF076\uF0D8\uF0FC\uF0B2\u2022\uF0A7";
  constexpr char16_t kPlainBullet = u'\u2022';
  if (!IsBulletKind(list_kind)) return {};
  // Kinds 2 to 10 map to the nine signs in order, so a sign added or moved here changes what
  // existing kinds show.
  const char16_t bullet = kBullets[list_kind - 2];
  if (bullet == kPlainBullet) return {bullet};
  // The low byte of the private-use code is the code within Wingdings: U+F0FC is looked up as
  // 0xFC.
  return {bullet, pdf::WingdingsLookAlike(bullet & 0xFF), kPlainBullet};
}

std::u16string GetNumberLabelText(int list_kind, int number) {
  if (!IsNumberKind(list_kind)) return {};
  const NumberStyle style = NumberStyleOf(list_kind);
  std::u16string text(1, style.suffix);
  // Decimal labels start at 1 but letters at the zero digit 'a', so only decimals are shifted.
  // Number 11 of kind 13 becomes 12, and the loop puts '2' and then '1' before the dot.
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
  // At least one digit and the suffix of this very kind are required: "12) x" gives 3 for kind 16
  // and 0 for kind 13.
  const bool is_label = end != paragraph.begin() && end != paragraph.end() && *end == style.suffix;
  return is_label ? static_cast<size_t>(end - paragraph.begin()) + 1 : 0;
}

std::u16string GetNextLabel(std::u16string_view label, std::u16string_view above) {
  std::u16string next(label);
  if (label.size() == 1 && !base::IsAsciiDigit(label[0])) return next;
  // Searching from the back makes the last number count, so "3.9" leads to "3.10" and not to
  // "4.9".
  auto digit = std::find_if(next.rbegin(), next.rend(), [](char16_t c) { return base::IsAsciiDigit(c); });
  if (digit == next.rend()) {
    const std::u16string_view letters = LettersOf(label), letters_above = LettersOf(above);
    if (letters.empty()) return {};
    const char16_t first = letters[0];
    const bool follows_letter = letters_above.size() == 1 && letters_above[0] + 1 == first;
    const int number = ReadRomanNumber(letters);
    // Several letters that read as a Roman number are one. A single letter is Roman only if it
    // continues the label above: "v." below "iv." leads to "vi.", below "u." to "w.". With nothing
    // above, "i." still counts as 1, because an empty text reads as 0.
    const bool is_roman = number > 0 && (letters.size() > 1 ||
                                         (!follows_letter && ReadRomanNumber(letters_above) + 1 == number));
    if (!is_roman && (letters.size() > 1 || first == u'z' || first == u'Z')) return {};
    const std::u16string counted = is_roman ? base::RomanNumeral(number + 1, CaseOf(first))
                                            : std::u16string(1, static_cast<char16_t>(first + 1));
    // Only the letters are exchanged, so brackets and dots survive: "(iv)" becomes "(v)".
    return next.replace(letters.data() - label.data(), letters.size(), counted);
  }
  // Adds one with a carry and stops at the first sign that is no digit, which leaves earlier
  // numbers alone.
  for (; digit != next.rend() && base::IsAsciiDigit(*digit); ++digit) {
    if (*digit != u'9') {
      ++*digit;
      return next;
    }
    *digit = u'0';
  }
  // Reached when all digits were nines. The base of the reverse iterator is the place before the
  // new zeros, so "1.9" turns into "1.0" and then "1.10".
  next.insert(digit.base(), u'1');
  return next;
}

// ---- The items of a text, whoever has written their labels ----

std::u16string CJXQ_Edit::GetItemLabel(int section) {
  const std::u16string label = GetPartedLabel(section);
  return label.empty() ? GetTouchingLabel(section) : label;
}

// A wide number may leave no room for a blank: "10.Questions" goes on from "9. Elections".
std::u16string CJXQ_Edit::GetTouchingLabel(int section) {
  const auto number_of = [&](int of) {
    const Place begin{of, 0, -1};
    const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    return text.substr(0, pdf::FindTouchingNumber(text));
  };
  if (section < 0 || section >= GetSectionCount()) return {};
  const std::u16string label = number_of(section), form = pdf::LabelForm(label);
  std::u16string first = label;
  // Climbs through touching numbers until a label parted by a gap confirms them: "11.B" needs
  // "10.A" above it, and that needs "9. C". Without such an anchor the number stays text.
  // Paragraphs with no label, or one of another form, are passed over.
  while (!first.empty() && --section >= 0) {
    const std::u16string above = GetPartedLabel(section);
    if (pdf::LabelForm(above) == form) return GetNextLabel(above, {}) == first ? label : std::u16string();
    const std::u16string touching = above.empty() ? number_of(section) : std::u16string();
    if (touching.empty()) continue;
    // A break in the count empties the expected label, which ends the search without a result.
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
  const size_t length = FindNumberLabel(kind, paragraph), levels = pdf::FindSectionNumber(paragraph);
  // In a list made here, "3." and "5 pounds" touch.
  if (levels > 0 && (length == 0 || !HasWideGapBehind(section, length))) {
    const bool is_label = paragraph.substr(levels, 1) == u" " || HasWideGapBehind(section, levels);
    return is_label ? paragraph.substr(0, levels) : std::u16string();
  }
  if (length > 0) return paragraph.substr(0, length);
  if (!paragraph.empty() && GetBulletSigns(kind).find(paragraph[0]) != std::u16string::npos)
    return paragraph.substr(0, 1);
  const size_t gap = paragraph.find_first_of(pdf::kLabelBlanks);
  // Without a blank this is the whole paragraph, which the checks for a ring and for bare digits
  // below also use.
  const std::u16string label = paragraph.substr(0, gap);
  if (gap != std::u16string::npos && base::IsListLabel(label)) {
    const size_t text = paragraph.find_first_not_of(pdf::kLabelBlanks, gap);
    const bool is_before_number = text != std::u16string::npos && IsNumberChar(paragraph[text]);
    // A single sign gets a stricter test that also considers whether a number follows it.
    if (gap > 1 || base::CanOpenItems(label[0], is_before_number)) return label;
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
  // For the first section this asks for the label at -1, which comes back empty.
  return GetNextLabel(GetItemLabel(section), GetItemLabel(section - 1));
}

// True means the label counts or needs no proof, false that others of its form are near but no two
// successive ones follow each other, and nothing that it is the only one of its form nearby.
std::optional<bool> CJXQ_Edit::IsCounted(int section) {
  constexpr int kNear = 20;  // paragraphs above, and below; a text may have thousands
  const std::u16string label = GetItemLabel(section);
  if (pdf::LabelKind(label) != u'0' || IsFirstNumber(label)) return true;
  const std::u16string form = pdf::LabelForm(pdf::WithoutSpareDot(label));
  std::u16string next;
  bool is_alone = true;
  for (int i = std::max(section - kNear, 0); i <= std::min(section + kNear, GetSectionCount() - 1); ++i) {
    const std::u16string other = GetItemLabel(i);
    const std::u16string_view number = pdf::WithoutSpareDot(other);
    // Other forms are skipped without clearing the expected label, so paragraphs between "2." and
    // "3." do not break the count.
    if (pdf::LabelForm(number) != form) continue;
    const bool is_date = pdf::FindSectionNumber(number) > 0;  // or a section: "1.1." may be either
    if (number == next || (!is_date && IsFirstNumber(number))) return true;
    next = GetNextLabel(number, {});
    is_alone = is_alone && i == section;
  }
  return is_alone ? std::nullopt : std::optional(false);
}

// "2024." or a dash may as well begin a sentence; then no neighbour continues it, and only a blank follows.
bool CJXQ_Edit::IsListItem(int section) {
  const std::u16string label = GetItemLabel(section);
  if (label.empty()) return false;
  const int kind = text_.GetSecProps(section).value_or(CJXQPVT_SecProps{}).list_kind;
  if (kind != 0 && pdf::FindSectionNumber(label) == 0) return true;
  if (label.size() == 1 &&
      (base::IsBulletOrBox(label[0]) || IsBoxToTick(label[0]) || IsPrivateUseChar(label[0])))
    return true;
  // With a wide gap a lone number still passes, but one among unrelated numbers of its form does
  // not.
  if (HasWideGapBehind(section, label.size())) return IsCounted(section).value_or(true);
  const std::u16string next = GetLabelBelow(section);
  // With a mere blank, a neighbour must fit: the paragraph below carries the next label, or the
  // one above leads to this one.
  return !next.empty() && (next == GetItemLabel(section + 1) || GetLabelBelow(section - 1) == label);
}

bool CJXQ_Edit::HasWideGapBehind(int section, size_t label) {
  constexpr float kWidestBlank = 0.7f;  // in font sizes
  // Two more than the label, to reach the first sign of the text beyond whatever separates them.
  // Fewer words, or a blank in that place, mean no wide gap.
  const std::vector<CJXQPVT_Word> words = LabelWords({section, 0, -1}, label + 2);
  if (words.size() < label + 2 || pdf::kLabelBlanks.find(words.back().character) != pdf::kLabelBlanks.npos)
    return false;
  const CJXQPVT_Word& last = words[label - 1];
  // Measured from the right edge of the label's last sign: at font size 10 the text must begin
  // more than 7 units beyond it.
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
  // Climbs to the nearest paragraph with a label and keeps the largest spacing on the way, so one
  // widely spaced line in between separates all below it from the item.
  for (; item > 0 && GetItemLabel(item).empty(); --item)
    farthest = std::max(farthest, first_line(item).spacing);
  // An item with spacing 14 takes in lines spaced 12, but not 14, and they must be indented by
  // more than 1 beyond its first line. A paragraph with its own label stops the climb at once and
  // is returned itself.
  const bool is_in_item = item < section && IsListItem(item) && item > 0 &&
                          first_line(section).indent > first_line(item).indent + kLeastIndent &&
                          farthest < first_line(item).spacing - kCloser;
  return is_in_item ? item : section;
}
