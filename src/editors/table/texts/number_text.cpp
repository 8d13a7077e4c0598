#include "editors/table/texts/number_text.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "editors/table/texts/decimal_text.h"
#include "pdf/edit/text/text_breaks.h"

namespace editors {

static constexpr size_t kThousands = 3;  // digits in each group

static size_t CountDigits(std::u16string_view text) {
  return static_cast<size_t>(std::ranges::find_if_not(text, base::IsAsciiDigit) - text.begin());
}

// "1 200,50" is one number: no more than three digits, and then three in each group.
static bool GoesOnWithThousands(std::u16string_view number, std::u16string_view next) {
  if (number.starts_with(u'+') || number.starts_with(u'-')) number.remove_prefix(1);
  return !number.empty() && number.size() <= kThousands && CountDigits(number) == number.size() &&
         CountDigits(next) == kThousands;
}

std::u16string WithPlainSigns(std::u16string_view text) {
  std::u16string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    const bool is_behind_digit = i > 0 && base::IsAsciiDigit(text[i - 1]);
    if ((c == u'\'' || c == u'\u2019') && is_behind_digit && CountDigits(text.substr(i + 1)) == kThousands)
      continue;
    if (GetCharClass(c) == base::CharClass::CurrencySymbol && !is_behind_digit) {
      // An amount begins here: "2 $500" is not 2500.
      if (!plain.ends_with(u'-')) plain += u'\n';
      continue;
    }
    plain += c == u'\u2212' || c == u'\u2013' ? u'-' : c;
  }
  return plain;
}

std::vector<std::u16string> SplitWords(std::u16string_view text) {
  const auto is_space = [](char16_t c) { return IsSpaceChar(c); };
  std::vector<std::u16string> words;
  std::u16string_view last;
  for (auto begin = text.begin();;) {
    const auto gap = begin;
    begin = std::find_if_not(begin, text.end(), is_space);
    if (begin == text.end()) return words;
    if (std::any_of(gap, begin, pdf::IsBreakUnit)) last = {};
    const auto end = std::find_if(begin, text.end(), is_space);
    const std::u16string_view word(begin, end);
    if (GoesOnWithThousands(last, word)) {
      words.back() += word;
    } else {
      words.emplace_back(word);
    }
    last = word;
    begin = end;
  }
}

static std::u16string_view WithoutSignAndUnit(std::u16string_view word) {
  const size_t start = word.starts_with(u'+') || word.starts_with(u'-');
  std::u16string_view number = word.substr(start);
  number = number.substr(0, number.find_first_not_of(u"0123456789.,"));
  return number.substr(0, number.find_last_not_of(u".,") + 1);  // a sentence may end behind it
}

static bool PointsPartThousands(std::u16string_view whole) {
  for (size_t point = whole.find(u'.'); point != whole.npos;) {
    const size_t next = whole.find(u'.', point + 1);
    if (std::min(next, whole.size()) - point - 1 != kThousands) return false;
    point = next;
  }
  return true;
}

bool HasDecimalComma(std::u16string_view word) {
  const std::u16string_view number = WithoutSignAndUnit(word);
  const size_t comma = number.find(u',');
  if (comma == number.npos) return std::ranges::count(number, u'.') > 1 && PointsPartThousands(number);
  if (comma == 0 || number.find_first_of(u".,", comma + 1) != number.npos) return false;

  const std::u16string_view whole = number.substr(0, comma);
  return PointsPartThousands(whole) &&
         (number.size() - comma - 1 != kThousands || whole == u"0" || whole.find(u'.') != whole.npos);
}

std::optional<std::string> FindNumber(std::u16string_view word, bool others_have_decimal_commas) {
  const std::u16string_view digits = WithoutSignAndUnit(word);
  const bool has_decimal_comma =
      HasDecimalComma(word) ||
      (others_have_decimal_commas && digits.find(u',') == digits.npos && PointsPartThousands(digits));
  const char16_t decimal_sign = has_decimal_comma ? u',' : u'.';
  const char16_t thousands_sign = has_decimal_comma ? u'.' : u',';
  std::string number;
  bool has_point = false;
  for (size_t i = 0; i < word.size(); ++i) {
    const char16_t c = word[i];
    if (c == thousands_sign && !has_point) continue;
    const bool is_sign = i == 0 && (c == u'+' || c == u'-');
    const bool is_point = i > 0 && c == decimal_sign && !has_point;
    if (!is_sign && !is_point && !base::IsAsciiDigit(c) && c != u'%') break;
    number += is_point ? '.' : static_cast<char>(c);
    has_point = has_point || is_point;
    if (c == u'%') break;
  }
  if (std::ranges::none_of(number, base::IsAsciiDigit)) return {};
  return number;
}

std::string NormalizeNumber(std::string_view number) {
  if (number.size() < 2) return std::string(number);
  const bool is_percentage = number.ends_with('%');
  if (is_percentage) number.remove_suffix(1);
  return MovePoint(number, 0) + (is_percentage ? "%" : "");
}

std::optional<std::string> PercentToDecimal(std::string_view number) {
  if (!number.ends_with('%')) return {};
  return MovePoint(number.substr(0, number.size() - 1), -2);
}

std::string DecimalToPercent(std::string_view number) {
  std::string percentage = MovePoint(number, 2);
  if (const size_t start = percentage.starts_with('-'); percentage.substr(start, 2) == "0.")
    percentage.erase(start, 1);
  return percentage + '%';
}

}  // namespace editors
