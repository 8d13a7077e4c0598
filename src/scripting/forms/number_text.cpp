#include "scripting/forms/number_text.h"

#include <charconv>
#include <string>

#include "base/ascii.h"

namespace scripting {

NumberText TextToNumber(std::u16string_view text) {
  // A double holds no more digits than these.
  constexpr size_t kMaxDigits = 15;

  NumberText result;
  const size_t first = text.find_first_not_of(u' ');
  if (first == text.npos) return result;
  text = text.substr(first, text.find_last_not_of(u' ') + 1 - first);

  result.is_number = true;
  std::string digits;
  bool has_digit = false;
  size_t digit_count = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    const bool is_mark = c == u'.' || c == u',', is_exponent = c == u'e' || c == u'E';
    if (base::IsAsciiDigit(c)) {
      digits += static_cast<char>(c);
      has_digit = true;
      ++digit_count;
    } else if (c == u' ') {
      result.is_number = false;
    } else if (is_mark && !result.has_point) {
      if (!has_digit) digits += '0';
      has_digit = true;
      digits += '.';
      result.has_point = true;
    } else if ((is_mark || is_exponent) && !result.has_exponent) {
      const char16_t next = ++i < text.size() ? text[i] : u'\0';
      if (is_exponent && has_digit && (next == u'+' || next == u'-')) {
        digits += {'e', static_cast<char>(next)};
        result.has_exponent = true;
      } else {
        result.is_number = false;  // the next character is lost
      }
    } else if (c == u'-' && !has_digit && !result.has_sign) {
      digits += '-';
      result.has_sign = true;
    } else {
      result.is_number = false;
      if (i > 0 && !result.has_point && has_digit) {
        digits += '.';
        result.has_point = true;
      } else {
        result.has_point = has_digit = false;
        digits.clear();
      }
    }
  }
  if (digit_count > kMaxDigits) result.is_number = false;
  const char* begin = digits.data();
  const char* const end = begin + digits.size();
  if (std::from_chars(begin, end, result.number).ec != std::errc())
    result = {.number = 0, .is_number = false};
  return result;
}

}  // namespace scripting
