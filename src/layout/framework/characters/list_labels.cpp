/*
 * Reads the number at the start of a list item and describes it in a small code: length, form,
 * kind of numbering and a detail that depends on the form. ParseListLabel tries the parsers in
 * turn, and each returns an empty code when its form does not fit. The Eval functions go back to
 * the text for the values, as the code holds none. LabelNumberIsNonZero joins the two: it cuts the
 * text to the length in the code and lets the form choose the function. NumberAt finds the leading
 * number for both sides.
 */
#include "layout/framework/characters/list_labels.h"

#include "base/ascii.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/numerals.h"

namespace layout {
namespace {

// Lengths are stored in a uint8_t, so a longer text is turned away before a length could be cut
// off.
constexpr size_t kLongestText = 255;
constexpr size_t kMaxLevels = 6;

bool IsChinese(NumberingKind kind) {
  return kind == NumberingKind::kChineseNumeral || kind == NumberingKind::kFormalChineseNumeral;
}

size_t LongestNumber(NumberingKind kind) {
  // One letter or three characters of another kind: "a)" and "123)" can be labels, "ab)" and
  // "1234)" cannot.
  return kind == NumberingKind::kLowerLetter || kind == NumberingKind::kUpperLetter ? 1 : 3;
}

bool IsLabelPunctuation(char32_t c) { return GetLabelPunctuationSet().Contains(c); }

// Numbering characters of one kind, from `begin` up to `end`.
struct Number {
  NumberingKind kind = NumberingKind::kNone;
  size_t begin = 0, end = 0;
};

Number NumberOfKindAt(std::u16string_view text, size_t begin, NumberingKind kind) {
  // Stops at the first character of another kind, so "1a" gives only "1". The result is empty if
  // none fits at `begin`, which the level functions have to expect.
  size_t end = begin;
  while (end < text.size() && ClassifyNumberingChar(text[end]) == kind) ++end;
  return {kind, begin, end};
}

std::optional<Number> NumberAt(std::u16string_view text, size_t begin) {
  const NumberingKind kind = ClassifyNumberingChar(CharAt(text, begin));
  if (kind == NumberingKind::kNone || text.size() > kLongestText) return std::nullopt;
  return NumberOfKindAt(text, begin, kind);
}

int DigitValue(char32_t c, NumberingKind kind) {
  // The enclosed numbers follow each other from "①", so "③" gives 3.
  if (kind == NumberingKind::kEnclosed) return static_cast<int>(c - U'①' + 1);
  if (c >= U'０') c -= U'０' - '0';  // fullwidth forms stand in the order of ASCII
  // Letters count from 1 whatever their case: "C", "c" and "Ｃ" all give 3.
  return static_cast<int>(kind == NumberingKind::kDigit ? c - '0' : base::ToAsciiLower(c) - 'a' + 1);
}

int ValueOf(std::u16string_view text, const Number& number) {
  const std::u16string_view digits = text.substr(number.begin, number.end - number.begin);
  if (IsChinese(number.kind)) return ChineseNumeralValue(digits);
  int value = 0;
  for (const char16_t c : digits) value = AppendDigit(value, DigitValue(c, number.kind));
  return value;
}

// Of a number that something follows.
int ValueAt(std::u16string_view text, size_t begin) {
  const std::optional<Number> number = NumberAt(text, begin);
  // A number that runs to the end of the text gives 0, just as no number does: "12)" is 12, "12"
  // is 0.
  return number && number->end < text.size() ? ValueOf(text, *number) : 0;
}

// `detail` is the unit of an ordinal, the kind of bracket, or the count of levels, so it can be
// read only together with `form`.
ListLabelCode Label(size_t length, LabelForm form, NumberingKind kind, auto detail) {
  return {static_cast<uint8_t>(length), form, kind, static_cast<uint8_t>(detail)};
}

ListLabelCode ParseBracketedNumber(std::u16string_view text) {
  const std::optional<BracketKind> opening = GetOpenBracketMap().Find(CharAt(text, 0));
  if (!opening || text.size() > kLongestText) return {};
  const ListLabelCode rest = ParseNumberBeforeBracket(text.substr(1));
  // Both brackets must be of one kind: "(3)" is a label, "(3]" is not.
  if (!rest || BracketKind{rest.detail} != *opening) return {};
  return Label(rest.length + 1, LabelForm::kBracketed, rest.kind, *opening);
}

struct Levels {
  size_t count = 0;
  size_t end = 0;     // of the label
  size_t widest = 0;  // from separator to separator, so that all levels but the first count one of these
};

Levels ScanLevels(std::u16string_view text, NumberingKind kind) {
  Levels levels;
  size_t last_separator = 0;
  bool punctuated = false;
  // Goes one level past the limit on purpose. A seventh level makes the count 7, which the caller
  // refuses; stopping at six would pass off the beginning of a longer number as a label.
  while (levels.count <= kMaxLevels) {
    const size_t position = NumberOfKindAt(text, levels.end, kind).end;
    // A number that reaches the end of the text is not counted, as nothing shows that it is a
    // label.
    if (position == text.size()) break;

    const bool is_space = text[position] == ' ';
    // A space separates only until the first punctuation; after that it ends the label.
    const bool is_separator = is_space ? !punctuated : IsLabelPunctuation(text[position]);
    // The first number needs a separator, but a later one may do without if it has a character of
    // its own. With a dot as punctuation, "1x" is no label and "1.2x" has the label "1.2".
    if (!is_separator && (levels.count == 0 || position == levels.end)) break;

    ++levels.count;
    levels.end = position + is_separator;
    // Measured from the previous separator: in "1.12." the second level runs from 1 to 4 and
    // counts 3, so later levels have room for two digits. A number ended by a space that does not
    // separate is not measured.
    if (is_separator || !is_space) levels.widest = std::max(levels.widest, position - last_separator);
    if (!is_separator || IsChinese(kind)) break;
    last_separator = position;
    punctuated |= !is_space;
  }
  return levels;
}

}  // namespace

ListLabelCode ParseListLabel(std::u16string_view text) {
  // The order matters where more than one parser could read a text: the first that succeeds wins.
  for (const auto parse : {ParseOrdinalChapterLabel, ParseNumberBeforeBracket, ParseBracketedNumber,
                           ParseMultiLevelNumberLabel}) {
    if (const ListLabelCode label = parse(text)) return label;
  }
  return {};
}

ListLabelCode ParseOrdinalChapterLabel(std::u16string_view text) {
  const std::optional<Number> number = text.starts_with(kOrdinalPrefix) ? NumberAt(text, 1) : std::nullopt;
  if (!number) return {};
  const std::optional<OrdinalUnit> unit = GetOrdinalUnitMap().Find(CharAt(text, number->end));
  if (!unit) return {};
  const char16_t next = CharAt(text, number->end + 1);
  // A mark behind the unit belongs to the label and is added to its length.
  const bool punctuated = IsLabelPunctuation(next) || IsOneOf(next, U":：");
  return Label(number->end + 1 + punctuated, LabelForm::kOrdinal, number->kind, *unit);
}

ListLabelCode ParseNumberBeforeBracket(std::u16string_view text) {
  const std::optional<Number> number = NumberAt(text, 0);
  // The number begins at 0, so its end is also its length.
  if (!number || number->end > LongestNumber(number->kind)) return {};
  const std::optional<BracketKind> bracket = GetCloseBracketMap().Find(CharAt(text, number->end));
  if (!bracket) return {};
  const bool punctuated = IsLabelPunctuation(CharAt(text, number->end + 1));
  return Label(number->end + 1 + punctuated, LabelForm::kBeforeBracket, number->kind, *bracket);
}

ListLabelCode ParseMultiLevelNumberLabel(std::u16string_view text) {
  const std::optional<Number> first = NumberAt(text, 0);
  if (!first) return {};
  const Levels levels = ScanLevels(text, first->kind);
  if (levels.count == 0 || levels.count > kMaxLevels || levels.widest > LongestNumber(first->kind)) return {};

  // A space may end a lone number, but parts no levels.
  std::u16string_view label = text.substr(0, levels.end);
  if (levels.count == 1 && label.ends_with(u' ')) label.remove_suffix(1);
  // "1 Title" has lost its space by now and keeps the label "1"; "1 2 x" still has one inside and
  // is refused.
  if (ContainsAny(label, U" ")) return {};
  return Label(label.size(), LabelForm::kMultiLevel, first->kind, levels.count);
}

int EvalOrdinalLabelNumber(std::u16string_view text) {
  return text.starts_with(kOrdinalPrefix) ? ValueAt(text, 1) : 0;
}

int EvalPlainLabelNumber(std::u16string_view text) { return ValueAt(text, 0); }

int EvalBracketedLabelNumber(std::u16string_view text) {
  return GetOpenBracketMap().Contains(CharAt(text, 0)) ? ValueAt(text, 1) : 0;
}

std::vector<int> EvalMultiLevelLabelNumbers(std::u16string_view text) {
  std::vector<int> values;
  for (std::optional<Number> level = NumberAt(text, 0); level;) {
    values.push_back(ValueOf(text, *level));
    const char16_t next = CharAt(text, level->end);
    // Something must follow the separator, so the final dot of "1.2." adds no level. Spaces count
    // as separators throughout, unlike in ScanLevels, so a text not cut to its label may yield
    // numbers from the words behind it.
    const bool goes_on = (next == ' ' || IsLabelPunctuation(next)) && level->end + 1 < text.size();
    if (!goes_on || IsChinese(level->kind)) break;
    // The next level may be empty, and its value is then 0.
    level = NumberOfKindAt(text, level->end + 1, level->kind);
  }
  return values;
}

bool LabelNumberIsNonZero(std::u16string_view text, ListLabelCode code) {
  if (text.empty()) return false;
  // The cut label still has its unit or bracket behind the number, which ValueAt needs to give a
  // value other than 0.
  const std::u16string_view label = text.substr(0, code.length);
  switch (code.form) {
    case LabelForm::kOrdinal:
      return EvalOrdinalLabelNumber(label) != 0;
    case LabelForm::kBeforeBracket:
      return EvalPlainLabelNumber(label) != 0;
    case LabelForm::kBracketed:
      return EvalBracketedLabelNumber(label) != 0;
    case LabelForm::kMultiLevel: {
      const std::vector<int> levels = EvalMultiLevelLabelNumbers(label);
      // A lone level passes whatever its value; from two levels on, a single 0 fails the label.
      return levels.size() < 2 || std::ranges::count(levels, 0) == 0;
    }
    default:
      return false;
  }
}

}  // namespace layout
