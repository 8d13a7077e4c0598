/*
 * Turns stored values into shown numbers and checks numbers as they are typed. Formatting trims
 * the value, drops marks between thousands, reads it with ReadDecimal, lifts it slightly against
 * rounding loss and writes its magnitude, before currency and sign are put around it. Typing goes
 * through CheckNumberKeystroke, which cleans pasted amounts, tests the characters against what
 * remains outside the selection, and stores the merged text in the event. Both ways share
 * PlainValue, so a committed value is judged by the same reading of commas that formatting uses.
 */
#include "scripting/formats/number_formats.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string>
#include <utility>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"

namespace scripting {
namespace {

std::u16string_view TrimSpaces(std::u16string_view text) {
  const size_t first = text.find_first_not_of(u' ');
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(u' ') + 1 - first);
}

char16_t DecimalMark(SeparatorStyle style) {
  return style == SeparatorStyle::PointComma || style == SeparatorStyle::Comma ? u',' : u'.';
}

// 0 for none.
char16_t GroupSeparator(SeparatorStyle style) {
  switch (style) {
    case SeparatorStyle::CommaPoint:
      return u',';
    case SeparatorStyle::PointComma:
      return u'.';
    case SeparatorStyle::Apostrophe:
      return u'\'';
    case SeparatorStyle::Point:
    case SeparatorStyle::Comma:
      break;
  }
  return 0;
}

// "1,234.50" for 1234.5 and for -1234.5.
CJXQ_WideString FormatMagnitude(double number, int decimals, SeparatorStyle style) {
  constexpr int kMaxDecimals = 15;
  // Room for the 309 digits of the largest double, the point and 15 decimals.
  char digits[std::numeric_limits<double>::max_exponent10 + kMaxDecimals + 8];
  char* const end = std::to_chars(std::begin(digits), std::end(digits), std::abs(number),
                                  std::chars_format::fixed, std::min(decimals, kMaxDecimals))
                        .ptr;
  char* const point = std::find(digits, end, '.');
  CJXQ_WideString text;
  for (char* at = digits; at != point; ++at) {
    // Counts back from the point: in "1234.50" three digits are left at the 2, so the separator
    // goes before it.
    if (at != digits && (point - at) % 3 == 0 && GroupSeparator(style)) text += GroupSeparator(style);
    text += static_cast<char16_t>(*at);
  }
  // Without decimals to_chars writes no point, and no mark is shown.
  if (point == end) return text;
  text += DecimalMark(style);
  return text.append(point + 1, end);
}

constexpr std::u16string_view kMarks = u".,";

// "1,234" and "12.345.678", but not "0,125" or "12.05.2024".
bool IsInThousands(std::u16string_view number, char16_t mark) {
  constexpr size_t kGroup = 3;
  size_t end = number.find(mark);
  if (end == number.npos || end == 0 || end > kGroup || number[0] == u'0') return false;
  // Steps from mark to mark, four characters at a time: in "12.345.678" from 2 to 6 and to the end
  // at 10. In "12.05.2024" the first group is "05.", which holds a mark itself.
  for (; end < number.size(); end += 1 + kGroup) {
    const std::u16string_view group = number.substr(end + 1, kGroup);
    if (number[end] != mark || group.size() < kGroup || group.find_first_of(kMarks) != group.npos)
      return false;
  }
  return true;
}

// `number` has digits and marks only. Of marks of two kinds, the last is the decimal one.
void DropThousandsMarks(std::u16string& number) {
  const size_t last = number.find_last_of(kMarks);
  if (last == number.npos) return;
  const char16_t mark = number[last], other = mark == u',' ? u'.' : u',';
  // "1.234,5" loses the point, which stands before the last mark. With marks of one kind, "1,200"
  // and "1.200.000" lose them, but the single point of "1.200" stays, as it may mark decimals.
  if (IsInThousands(std::u16string_view(number).substr(0, last), other)) {
    std::erase(number, other);
  } else if ((mark == u',' || number.find(mark) != last) && IsInThousands(number, mark)) {
    std::erase(number, mark);
  }
}

// A stored value, where a comma marks decimals unless the format says otherwise.
CJXQ_WideString PlainValue(std::u16string_view value, SeparatorStyle separators) {
  // For the styles with a decimal comma "1,200" stays and is read as 1.2; for the others it
  // becomes 1200. A point in the value, as in "1.234,5", leaves the decision to the marks.
  const bool has_decimal_comma = DecimalMark(separators) == u',' && value.find(u'.') == value.npos;
  return has_decimal_comma ? CJXQ_WideString(value) : WithoutThousandsMarks(value);
}

// Numbers such as 1.005 lie a little below what was typed or calculated; this lifts them over the edge.
double LiftHalves(double number, int decimals) {
  // So much do a few calculations lose. No decimal that is shown may change by it.
  const double lift = std::min(1e-15 * std::max(std::abs(number), 1.0), std::pow(10, -decimals - 2));
  // With two decimals 1.005 is then shown as 1.01 instead of 1.00. A tiny remainder becomes a
  // plain 0, so that it gets no minus sign, and NaN passes through to the test of the caller.
  return std::abs(number) < lift ? 0 : number + std::copysign(lift, number);
}

// Both ends may lie outside the text.
std::u16string_view TextBefore(std::u16string_view text, int end) {
  return text.substr(0, static_cast<size_t>(std::max(end, 0)));
}
std::u16string_view TextFrom(std::u16string_view text, int start) {
  return start < 0 || start >= std::ssize(text) ? std::u16string_view()
                                                : text.substr(static_cast<size_t>(start));
}

// Amounts are pasted as other programs show them: "$1,234.56" or "1 234,56 €".
CJXQ_WideString PlainAmount(std::u16string_view pasted, char16_t mark, std::u16string_view currency) {
  CJXQ_WideString text(pasted), amount;
  currency = TrimSpaces(currency);
  if (!currency.empty()) text.Replace(currency, u"");
  for (const char16_t c : text) {
    if (GetCharClass(c) != base::CharClass::CurrencySymbol) amount += IsSpaceChar(c) ? u' ' : c;
  }
  amount.TrimLeftChar(u' ');
  amount.TrimRightChar(u' ');
  const size_t sign = amount.starts_with(u'-') ? 1 : 0;
  for (const char16_t group : std::u16string_view(u",.'\u2019 ")) {
    // Only the digits between the sign and the decimal mark are tested. With a point as the mark,
    // "$1,234.56" becomes "1234.56"; with a comma it keeps both marks, and AreCharactersOfNumber
    // then refuses the point.
    const size_t digits = std::min(amount.find(mark), amount.size()) - sign;
    if (group == mark || !IsInThousands(std::u16string_view(amount).substr(sign, digits), group)) continue;
    amount.Remove(group);
  }
  // An empty change would be accepted, so a paste of nothing but money signs comes back as it was
  // and is refused.
  return amount.empty() ? CJXQ_WideString(pasted) : amount;
}

// Judges the change together with the rest of the value: `has_mark` says that a decimal mark stays
// there already, `may_have_sign` that a minus may come first. An empty change, which only deletes,
// passes.
bool AreCharactersOfNumber(std::u16string_view change, char16_t mark, bool has_mark, bool may_have_sign) {
  for (size_t i = 0; i < change.size(); ++i) {
    if (change[i] == mark) {
      if (std::exchange(has_mark, true)) return false;
    } else if (change[i] == u'-') {
      if (i > 0 || !may_have_sign) return false;
    } else if (!base::IsAsciiDigit(change[i])) {
      return false;
    }
  }
  return true;
}

}  // namespace

double ReadDecimal(std::u16string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(u" \t\r\n"), text.size()));
  // from_chars takes no leading plus. "+-5" keeps its plus and so reads as 0, not as -5.
  if (text.starts_with(u'+') && !text.starts_with(u"+-")) text.remove_prefix(1);
  std::string digits;
  for (const char16_t c : text) {
    if (!base::IsAsciiDigit(c) && std::u16string_view(u".,+-eE").find(c) == text.npos) break;
    digits += c == u',' ? '.' : static_cast<char>(c);
  }
  double number = 0;
  // Reading stops at the first character that does not fit, so "1.2.3" gives 1.2; without a number
  // the 0 from above stays.
  const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return result.ec == std::errc::result_out_of_range ? std::numeric_limits<double>::quiet_NaN() : number;
}

CJXQ_WideString WithoutThousandsMarks(std::u16string_view text) {
  std::u16string result, number;
  // Each run of digits and marks is judged by itself, and what lies between is copied: "-1,234.50
  // EUR" becomes "-1234.50 EUR".
  const auto end_number = [&] {
    DropThousandsMarks(number);
    result += std::exchange(number, {});
  };
  for (const char16_t c : text) {
    const bool is_in_number = base::IsAsciiDigit(c) || kMarks.find(c) != kMarks.npos;
    if (!is_in_number) end_number();
    (is_in_number ? number : result) += c;
  }
  end_number();
  return CJXQ_WideString(result);
}

std::optional<FormattedNumber> FormatNumber(std::u16string_view value, const NumberFormat& format) {
  value = TrimSpaces(value);
  const double number = LiftHalves(ReadDecimal(PlainValue(value, format.separators)), format.decimals);
  // A blank value reads as 0 and would be shown as a zero without this test.
  if (value.empty() || std::isnan(number)) return {};

  CJXQ_WideString text = FormatMagnitude(number, format.decimals, format.separators);
  // The currency goes in before the sign, so that the sign stands outside it: "-$5.00" or
  // "($5.00)".
  text.insert(format.has_currency_first ? 0 : text.size(), format.currency);
  const bool is_negative = number < 0;
  if (is_negative && format.negative == NegativeStyle::Minus) text.insert(0, 1, u'-');
  // Relies on the order of NegativeStyle. With Red the text carries no sign, and only
  // `is_negative` tells the caller.
  if (is_negative && format.negative >= NegativeStyle::Parentheses) text.insert(0, 1, u'(').push_back(u')');
  return FormattedNumber{text, is_negative};
}

std::optional<CJXQ_WideString> FormatPercent(std::u16string_view value, int decimals,
                                             SeparatorStyle separators) {
  value = TrimSpaces(value);
  const double number = LiftHalves(100 * ReadDecimal(PlainValue(value, separators)), decimals);
  // Times 100 a large number can become infinite, which a test for NaN alone would let through.
  if (value.empty() || !std::isfinite(number)) return {};
  CJXQ_WideString text = FormatMagnitude(number, decimals, separators);
  if (number < 0) text.insert(0, 1, u'-');
  text += u'%';
  return text;
}

// Blank text passes, so that a field can be cleared.
bool IsNumericText(std::u16string_view text) {
  text = TrimSpaces(text);
  bool has_mark = false, has_exponent = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    if (base::IsAsciiDigit(c)) continue;
    if (c == u'+' || c == u'-') {
      if (i > 0) return false;
    } else if (c == u'.' || c == u',') {
      if (std::exchange(has_mark, true)) return false;
    } else if (c == u'e' || c == u'E') {
      // Steps on to the sign of the exponent, so that the test for a leading sign does not meet
      // it: "1e+5" passes, "1e5" does not.
      if (std::exchange(has_exponent, true) || ++i == text.size()) return false;
      if (text[i] != u'+' && text[i] != u'-') return false;
    } else {
      return false;
    }
  }
  return true;
}

NumberKeystroke CheckNumberKeystroke(CPDFSDK_FieldActionData& event, SeparatorStyle separators,
                                     std::optional<NegativeStyle> negative, std::u16string_view currency) {
  const bool is_red = negative && IsRed(*negative);
  // A commit only judges the value and leaves the event alone.
  if (event.will_commit) {
    const CJXQ_WideString value = PlainValue(event.value, separators);
    const bool is_numeric = IsNumericText(value);
    return {is_numeric, is_numeric && is_red && ReadDecimal(value) < 0};
  }

  const int start = event.selection_start;
  // What is selected is about to be replaced, so a sign or decimal mark in it does not count as
  // present.
  const std::u16string_view selected =
      start < 0 ? std::u16string_view() : TextFrom(TextBefore(event.value, event.selection_end), start);
  const bool has_sign = event.value.FindChar(u'-') >= 0 && selected.find(u'-') == selected.npos;
  const bool is_before_sign = has_sign && start == 0;
  if (is_before_sign && !negative) return {.is_accepted = false};

  const char16_t mark = DecimalMark(separators);
  // A single typed character is checked as it is; only longer changes are treated as pasted
  // amounts.
  if (event.change.size() > 1) event.change = PlainAmount(event.change, mark, currency);
  const bool has_mark = event.value.FindChar(mark) >= 0 && selected.find(mark) == selected.npos;
  if (!AreCharactersOfNumber(event.change, mark, has_mark, start == 0 && !has_sign))
    return {.is_accepted = false};
  // Without a start of the selection the change follows the whole value. For "1234" with 1 to 3
  // selected, typing "9" gives "194".
  CJXQ_WideString value(start < 0 ? std::u16string_view(event.value) : TextBefore(event.value, start));
  value.append(event.change).append(TextFrom(event.value, event.selection_end));
  event.value = value;
  return {.turns_red = is_before_sign && is_red};
}

CJXQ_WideString MergeChange(const CPDFSDK_FieldActionData& event) {
  if (event.will_commit) return event.value;
  // For "abc" with 1 to 2 selected, typing "X" gives "aXc". The event keeps its own value.
  CJXQ_WideString result(TextBefore(event.value, event.selection_start));
  return result.append(event.change).append(TextFrom(event.value, event.selection_end));
}

std::vector<CJXQ_WideString> ExtractNumbers(std::u16string_view text) {
  std::vector<CJXQ_WideString> numbers;
  // ".5" gives "0" and "5". Further on a mark merely ends a number, so "1.5" gives "1" and "5".
  if (text.starts_with(u'.') || text.starts_with(u',')) numbers.emplace_back(u"0");
  bool is_in_number = false;
  for (const char16_t c : text) {
    const bool is_digit = base::IsAsciiDigit(c);
    if (is_digit && !is_in_number) numbers.emplace_back();
    if (is_digit) numbers.back() += c;
    is_in_number = is_digit;
  }
  return numbers;
}

}  // namespace scripting
