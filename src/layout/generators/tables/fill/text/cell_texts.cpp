/*
 * Classifies the text of a cell by its characters alone, without looking at its place or its
 * neighbours. The tests for labels build on those for Chinese and Latin text, and the date test on
 * the year test. A pair of lines is joined and checked as one number with commas between groups of
 * three digits.
 */
#include "layout/generators/tables/fill/text/cell_texts.h"

#include <string>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"

namespace layout {
namespace {

constexpr CharSet kOpeningBrackets = U"(\uFF08", kClosingBrackets = U")\uFF09";

// The product is cut to a whole number and must be exceeded: 4 of 4 characters are needed, 5 of 6,
// and 9 of 10. Empty text fails, as 0 is not more than 0.
bool AreMost(std::ptrdiff_t count, std::u16string_view text) {
  constexpr float kMost = 0.8f;
  return count > static_cast<std::ptrdiff_t>(kMost * static_cast<float>(text.size()));
}

}  // namespace

bool IsMostlyDigitsOrHan(std::u16string_view text) {
  const auto han =
      std::ranges::count_if(text, [](char16_t c) { return GetUnicodeScript(c) == base::Script::Han; });
  return han > 0 && AreMost(han + std::ranges::count_if(text, base::IsAsciiDigit), text);
}

bool IsMostlyAsciiAlphanumeric(std::u16string_view text) {
  if (std::ranges::any_of(text, [](char16_t c) { return c > 0x7F; })) return false;
  const auto digits = std::ranges::count_if(text, base::IsAsciiDigit),
             letters = std::ranges::count_if(text, base::IsAsciiLetter);
  // A tie fails: "ab12" has two of each. Other ASCII characters count against the share, so "a.b."
  // fails with 2 of 4.
  return digits < letters && AreMost(letters + digits, text);
}

bool IsAllNumberChars(std::u16string_view text) { return AllCharsMatch(text, IsNumberChar); }

bool IsNumberWithoutWords(std::u16string_view text) {
  const auto has = [&](base::MajorClass kind) {
    return std::ranges::any_of(text, [kind](char16_t c) { return base::MajorClassOf(c) == kind; });
  };
  return has(base::MajorClass::Number) && !has(base::MajorClass::Letter);
}

bool IsParenthesizedLabel(std::u16string_view text) {
  if (text.size() < 3 || !kOpeningBrackets(text.front()) || !kClosingBrackets(text.back())) return false;
  const std::u16string_view inner = text.substr(1, text.size() - 2);
  // This rejects "(12)": its digits come without Chinese, and do not number fewer than its
  // letters.
  if (!IsMostlyDigitsOrHan(inner) && !IsMostlyAsciiAlphanumeric(inner)) return false;
  // Brackets inside must mirror each other.
  for (size_t i = 0; i < inner.size(); ++i) {
    const char16_t mirrored = inner[inner.size() - 1 - i];
    const bool opens = kOpeningBrackets(inner[i]), closes = kClosingBrackets(inner[i]);
    if (opens ? !kClosingBrackets(mirrored) : closes && !kOpeningBrackets(mirrored)) return false;
    // Mirroring alone would accept "(abcde)(fghij)", where the inner ")" and "(" face each other
    // across the middle. A closing bracket in the first half has nothing to close.
    if (closes && 2 * i < inner.size()) return false;
  }
  return true;
}

bool IsGroupedNumberPair(std::u16string_view first, std::u16string_view second) {
  if (first.find(u',') == first.npos || second.find_first_of(u",.") == second.npos) return false;
  std::u16string number(first);
  number += second;
  // Grouping holds for the whole part only, so the fraction is checked and cut off first. "1,234,"
  // and "567.8" become "1,234,567".
  if (const size_t point = number.find(u'.'); point != number.npos) {
    const std::u16string_view fraction = std::u16string_view(number).substr(point + 1);
    if (!fraction.empty() && !IsAllNumberChars(fraction)) return false;
    number.resize(point);
  }
  if (number.find(u',') == number.npos) return false;

  int digits = 0;
  for (size_t i = number.size(); i-- > 0;) {
    // Counts from the right. In "1,234,567" a comma is due after 7, 6 and 5. It leaves `digits` at
    // 3, so the look at number[i + 1] keeps the 4 from being taken for a missing comma. That index
    // exists, because a digit has already been passed.
    const bool wants_comma = digits > 0 && digits % 3 == 0 && number[i + 1] != ',';
    if (wants_comma != (number[i] == ',')) return false;
    if (wants_comma) continue;
    if (!IsNumberChar(number[i])) return false;
    ++digits;
  }
  return digits > 0;
}

bool IsYearText(std::u16string_view text) {
  if (text.size() == 5 && text.back() == u'年') text.remove_suffix(1);
  return text.size() == 4 && IsAllNumberChars(text);
}

bool IsYearMonthDayText(std::u16string_view text) {
  if (text.size() <= 5) return IsYearText(text);
  // 年 must be the fifth character, so a year of two digits fails, as in "19年12月".
  if (text.find(u'年') != 4 || !IsYearText(text.substr(0, 4))) return false;
  std::u16string_view rest = text.substr(5);
  if (const size_t month = rest.find(u'月'); month != rest.npos) {
    if (month == rest.size() - 1) return true;
    rest.remove_prefix(month + 1);
  }
  // `rest` cannot be empty here; if it were, size() - 1 would wrap round to npos and equal a
  // failed search. For "2019年12月31日" it is "31日", with 日 at 2. "1日止" fails, as something follows
  // the day.
  return rest.find(u'日') == rest.size() - 1;
}

bool IsAuditStatusText(std::u16string_view text) { return text == u"經審核" || text == u"未經審核"; }

bool EndsWithCjkPausePunctuation(std::u16string_view text) {
  // The mark counts too: "收入增加，" has five characters and passes, "收入加，" has four and does not.
  return text.size() > 4 && GetCjkPausePunctuationSet()(text.back());
}

}  // namespace layout
