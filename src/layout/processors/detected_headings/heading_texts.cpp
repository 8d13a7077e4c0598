// Texts that are no headings, however bold they are.

#include <algorithm>

#include "base/ascii.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/processors/detected_headings/heading_rules.h"

namespace layout {
namespace {

constexpr bool IsNameStart(char16_t c) { return base::IsAsciiLetter(c) || c == '_'; }
constexpr bool IsNamePart(char16_t c) { return IsNameStart(c) || base::IsAsciiDigit(c); }

// In a shape, '0' stands for a digit and '-' for a hyphen or slash.
bool HasShape(std::u16string_view text, std::u16string_view shape) {
  // `equal` also compares the lengths, so "2023-05-01" fits "0000-00-00" and "2023-5-1" does not.
  return std::ranges::equal(text, shape, [](char16_t c, char16_t wanted) {
    if (wanted == '0') return base::IsAsciiDigit(c);
    return c == wanted || (wanted == '-' && c == '/');
  });
}

void SkipBlanks(std::u16string_view& text) {
  // In a text of blanks alone nothing is found, and `min` turns that into the full length, which
  // leaves an empty view.
  text.remove_prefix(std::min(text.find_first_not_of(u" \t\u00A0"), text.size()));
}

// Takes "name" or "record.name" from the front; empty when there is none.
std::u16string_view TakeName(std::u16string_view& text) {
  size_t length = 0;
  while (length < text.size() && IsNameStart(text[length])) {
    while (length < text.size() && IsNamePart(text[length])) ++length;
    // A dot is taken only when another name starts right behind it: "a.b" is taken whole, but
    // "Intro. Text" yields "Intro" and leaves the dot in the text.
    if (length + 1 >= text.size() || text[length] != '.' || !IsNameStart(text[length + 1])) break;
    ++length;
  }
  const std::u16string_view name = text.substr(0, length);
  text.remove_prefix(length);
  return name;
}

}  // namespace

bool ContainsDateText(std::u16string_view text) {
  constexpr std::u16string_view kShapes[] = {u"0000-00-00", u"0000年00月00日", u"0000年00月0日"};
  constexpr std::u16string_view kDayAndYear = u"0,0000";  // behind the name of a month
  // The shapes with a year in front must cover the whole text. The last one needs only the final
  // six characters, with something before them: "May1,2023" ends in "1,2023" and counts, "1,2023"
  // alone does not.
  return std::ranges::any_of(kShapes, [text](auto shape) { return HasShape(text, shape); }) ||
         (text.size() > kDayAndYear.size() &&
          HasShape(text.substr(text.size() - kDayAndYear.size()), kDayAndYear));
}

bool ContainsPageMarker(std::u16string_view text) {
  if (text.empty()) return true;
  for (size_t i = text.find(u'第'); i != text.npos; i = text.find(u'第', i + 1)) {
    size_t end = i + 1;
    while (end < text.size() && base::IsAsciiDigit(text[end])) ++end;
    // At least one ASCII digit must stand between the two characters. Otherwise the search goes on
    // from the next u'第'.
    if (end > i + 1 && end < text.size() && text[end] == u'页') return true;
  }
  return false;
}

bool LooksLikeNumberOrFormula(std::u16string_view text) {
  constexpr CharSet kOperators = U"+-\u00D7/\u00B1";
  int brackets = 0, equals = 0, operators = 0, digits = 0;
  for (const char16_t c : text) {
    if (c == '(' || c == ')') {
      ++brackets;
    } else if (c == '=') {
      ++equals;
    } else if (kOperators(c)) {
      ++operators;
    } else if (base::IsAsciiDigit(c) || c == '.') {
      ++digits;
    }
  }
  // Two pairs of brackets, two equals signs or two operators are enough. Hyphens are operators, so
  // "a-b-c" counts with 2. The last test asks whether nothing else is in the text: "1.5+2" has 4
  // digits and dots and 1 operator, which makes its full length of 5. Brackets are left out of
  // that sum.
  return brackets > 3 || equals > 1 || (equals == 1 && operators >= 1) || operators > 1 ||
         digits + operators + equals == static_cast<int>(text.size());
}

bool LooksLikeCode(std::u16string_view text) {
  constexpr std::u16string_view kTypes[] = {u"int", u"float", u"double", u"char", u"string", u"bool"};
  SkipBlanks(text);
  const std::u16string_view name = TakeName(text);
  if (name.empty()) return false;
  const size_t length = text.size();
  SkipBlanks(text);
  // A type name counts as one only if a blank was skipped behind it. In "int count = 3" the second
  // name is then taken and "= 3" is left; in "int=3" the word "int" is itself the name.
  if (text.size() < length && std::ranges::find(kTypes, name) != std::end(kTypes)) {
    TakeName(text);
    SkipBlanks(text);
  }
  // Something must follow the equals sign, so "x =" is no code.
  return text.size() >= 2 && text.front() == '=';
}

bool IsPercentageNoLabel(std::u16string_view text) {
  for (size_t i = 0; i < text.size(); ++i) {
    const NumberingKind kind = ClassifyNumberingChar(text[i]);
    if (kind == NumberingKind::kNone) return false;
    while (i < text.size() && ClassifyNumberingChar(text[i]) == kind) ++i;
    if (i == text.size()) return false;
    // A run of one kind that ends at a blank or at label punctuation lets the next run be tried,
    // and the loop's increment steps over that separator. At another character the answer is
    // final, and only '%' makes it a percentage.
    if (text[i] != ' ' && !GetLabelPunctuationSet().Contains(text[i])) return text[i] == '%';
    if (kind == NumberingKind::kChineseNumeral || kind == NumberingKind::kFormalChineseNumeral) return false;
  }
  return false;
}

}  // namespace layout
