/*
 * Converts numbers between the way people write them and the plain form with a point and no
 * grouping, and also limits digits and splits combined dates and times. ReadLocalNumber strips
 * blanks and money signs, then walks through the text once while it checks the grouping.
 * ReadPercentage builds on it, scales the result by a hundredth and normalizes it. The functions
 * keep no state, and the reading ones return nothing for a text they cannot make sense of.
 */
#include "xfa/fields/field_numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "base/ascii.h"
#include "base/utf8.h"
#include "xfa/locale/decimal.h"

namespace xfa {
namespace {

// Both may stand at either end.
CJXQ_WideView WithoutBlanksAndMoney(CJXQ_WideView text, CJXQ_WideView money) {
  // Besides ordinary blanks these are the no-break and thin spaces that stand between a number and
  // its currency.
  constexpr CJXQ_WideView kBlanks = u" \t\r\n\u00A0\u2009\u202F";
  while (true) {
    // A text of blanks alone gives npos here, which is limited to the size, so the text becomes
    // empty; in the next line npos + 1 is 0 and keeps it empty.
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
    text = text.substr(0, text.find_last_not_of(kBlanks) + 1);
    // An empty symbol has to leave here: each text starts with it, and the loop would never end.
    // Otherwise a round that goes on has shortened the text, and taking a symbol off may uncover
    // further blanks.
    if (money.empty()) return text;
    if (text.starts_with(money)) {
      text.remove_prefix(money.size());
    } else if (text.ends_with(money)) {
      text.remove_suffix(money.size());
    } else {
      return text;
    }
  }
}

}  // namespace

CJXQ_WideString NormalizeNumber(CJXQ_WideView value, std::optional<int> fraction_digits) {
  if (value.empty()) return {};
  const bool is_negative = value.starts_with(u'-');
  if (is_negative) value.remove_prefix(1);
  // For zeros alone nothing is left, and the single "0" is put back below, as it is for "0.5",
  // which is ".5" by then.
  value.remove_prefix(std::min(value.find_first_not_of(u'0'), value.size()));
  // Only zeros behind a point may go; those of "100" belong to the number. "12.00" loses its zeros
  // and then the bare point.
  if (value.find(u'.') != value.npos && fraction_digits != -1) {
    value = value.substr(0, value.find_last_not_of(u'0') + 1);
    while (value.ends_with(u'.')) value.remove_suffix(1);
  }
  CJXQ_WideString result(is_negative ? u"-" : u"");
  if (value.empty() || value.starts_with(u'.')) result += u'0';
  result.append(value);
  return result;
}

CJXQ_WideString GroupNumber(CJXQ_WideView value, const IJXQ_Locale& locale) {
  CJXQ_WideString result;
  if (value.starts_with(u'-')) {
    result = locale.GetNumberSymbol(NumberSymbol::kMinus).value_or(u"-");
    value.remove_prefix(1);
  }
  const CJXQ_WideView whole = value.substr(0, value.find(u'.'));
  const CJXQ_WideString separator = locale.GetNumberSymbol(NumberSymbol::kGrouping).value_or(u",");
  for (size_t i = 0; i < whole.size(); ++i) {
    // The first group takes what is left over from threes: with seven digits the remainder is 1,
    // so separators come before digits 1 and 4, giving "1,234,567".
    if (i > 0 && i % 3 == whole.size() % 3) result.append(separator);
    result += whole[i];
  }
  if (whole.size() < value.size()) {
    result.append(locale.GetNumberSymbol(NumberSymbol::kDecimal).value_or(u"."));
    result.append(value.substr(whole.size() + 1));
  }
  return result;
}

std::optional<CJXQ_WideString> ReadLocalNumber(CJXQ_WideView text, const IJXQ_Locale& locale) {
  constexpr CJXQ_WideView kSeparators = u" \u00A0\u2009\u202F'\u2019";  // of thousands, in any language
  // Takes the symbol off the front if it is there. An empty one must not count as found, or a
  // locale without a minus sign of its own would make each number negative.
  const auto take = [&text](CJXQ_WideView symbol) {
    const bool is_next = !symbol.empty() && text.starts_with(symbol);
    if (is_next) text.remove_prefix(symbol.size());
    return is_next;
  };
  const CJXQ_WideString money = locale.GetNumberSymbol(NumberSymbol::kCurrency).value_or(u"");
  text = WithoutBlanksAndMoney(text, money);
  CJXQ_WideString number;
  if (take(u"-") || take(u"\u2212") || take(locale.GetNumberSymbol(NumberSymbol::kMinus).value_or(u""))) {
    number += u'-';
  } else {
    take(u"+");
  }
  text = WithoutBlanksAndMoney(text, money);  // "-$5"
  // Dashes at the end are dropped only behind a point or comma: "100.-" becomes "100", but "100-"
  // keeps its dash and is refused in the loop.
  const size_t end = text.find_last_not_of(u"-\u2013\u2014") + 1;
  if (end > 0 && end < text.size() && (text[end - 1] == '.' || text[end - 1] == ','))
    text = text.substr(0, end - 1);  // "12.-" has no cents

  const CJXQ_WideString point = locale.GetNumberSymbol(NumberSymbol::kDecimal).value_or(u".");
  const CJXQ_WideString separator = locale.GetNumberSymbol(NumberSymbol::kGrouping).value_or(u",");
  size_t group_size = 0;
  bool has_groups = false, has_digits = false, has_point = false;
  while (!text.empty()) {
    if (base::IsAsciiDigit(text.front())) {
      number += text.front();
      text.remove_prefix(1);
      ++group_size;
      has_digits = true;
      continue;
    }
    // The first group may have up to three digits, each later one needs exactly three. In German
    // "1.234,5" the groups are 1 and 234, and the comma then starts the fraction.
    const bool ends_group = !has_groups ? group_size <= 3 : group_size == 3;
    if (has_point || (has_groups && !ends_group)) return std::nullopt;
    // No thousands follow a 0: whoever writes "0.125" means the point, whatever their language has for it.
    const bool is_foreign_point = !has_groups && (number == u"0" || number == u"-0") && take(separator);
    // The order matters: take() has already removed the separator if it was a foreign point, and
    // the point must then not be taken a second time.
    if (is_foreign_point || take(point)) {
      has_point = true;
      if (!has_digits) number += u'0';
      number += u'.';
    } else if (group_size > 0 && ends_group &&
               (kSeparators.find(text.front()) != text.npos || text.starts_with(separator))) {
      // The locale's separator may be longer than one character; the general ones are single
      // characters.
      if (!take(separator)) text.remove_prefix(1);
      has_groups = true;
    } else {
      return std::nullopt;
    }
    group_size = 0;
  }
  // The last group has had no separator behind it to check it, so "1,23" is caught here.
  if (!has_digits || (has_groups && !has_point && group_size != 3)) return std::nullopt;
  if (number.ends_with(u'.')) number.pop_back();
  return number;
}

std::optional<CJXQ_WideString> ReadPercentage(CJXQ_WideView text, const IJXQ_Locale& locale) {
  const CJXQ_WideString sign = locale.GetNumberSymbol(NumberSymbol::kPercent).value_or(u"%");
  const bool has_sign = text.find(sign) != text.npos;
  text = WithoutBlanksAndMoney(text, sign);
  std::optional<CJXQ_WideString> number = ReadLocalNumber(text, locale);
  // In German "12.5" has no valid grouping, yet it is a plain number and still counts.
  if (!number && IsPlainNumber(text)) number = CJXQ_WideString(text);
  if (!number) return std::nullopt;
  const CJXQ_DecimalNumber percent(*number);
  // "0,08" without a sign is left to the caller as a fraction, while "0,5 %" becomes 0.005.
  if (!has_sign && std::abs(percent.ToDouble()) < 1) return std::nullopt;
  return NormalizeNumber(percent.Multiply(CJXQ_DecimalNumber(u"0.01")).ToText());
}

bool IsPlainNumber(CJXQ_WideView text) {
  // from_chars takes no leading plus. The one in "+-5" stays, so that this text fails.
  if (text.starts_with(u'+') && !text.starts_with(u"+-")) text.remove_prefix(1);
  const std::string digits = Utf16ToUtf8String(text);
  const char* const end = digits.data() + digits.size();
  double number = 0;
  const auto [rest, error] = std::from_chars(digits.data(), end, number);
  // The whole text must be used up, and "inf" and "nan", which from_chars accepts, are no numbers
  // for a field.
  return error == std::errc() && rest == end && std::isfinite(number);
}

std::optional<CJXQ_WideString> LimitDigits(CJXQ_WideView value, int lead_digits, int fraction_digits) {
  const size_t point = std::min(value.find(u'.'), value.size());
  const CJXQ_WideView whole = value.substr(0, point);
  // Only digits are counted, so a minus sign takes no room.
  if (lead_digits >= 0 && std::ranges::count_if(whole, base::IsAsciiDigit) > lead_digits) return std::nullopt;
  // Shorter fractions are not filled up: with two digits allowed "1.5" stays, and "1.891" becomes
  // "1.89".
  if (fraction_digits >= 0 && point < value.size() &&
      std::ranges::count_if(value.substr(point), base::IsAsciiDigit) > fraction_digits) {
    CJXQ_DecimalNumber number(value);
    number.Rescale(fraction_digits);
    return number.ToText();
  }
  return CJXQ_WideString(value);
}

std::optional<DateAndTime> SplitDateTime(CJXQ_WideView value) {
  size_t middle = value.find(u'T');
  if (middle == value.npos) middle = value.find(u' ');
  if (middle == value.npos) return std::nullopt;
  const CJXQ_WideView date = value.substr(0, middle), time = value.substr(middle + 1);
  for (const CJXQ_WideView part : {date, time}) {
    // "2:30 PM" has a space as well, but "PM" has no digit, so it is not split. An empty part is
    // allowed.
    if (!part.empty() && std::ranges::none_of(part, base::IsAsciiDigit)) return std::nullopt;
  }
  return DateAndTime{.date = CJXQ_WideString(date), .time = CJXQ_WideString(time)};
}

}  // namespace xfa
