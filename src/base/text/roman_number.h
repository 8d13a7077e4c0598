#pragma once

#include <string>
#include <string_view>

namespace base {

// Returns an empty text for 0 and from 4000 on.
inline std::u16string RomanNumber(int number, bool lower_case) {
  if (number < 1 || number > 3999) return {};
  const std::u16string_view letters = lower_case ? u"ivxlcdm" : u"IVXLCDM";
  // By digit, as places among the letter of one, of five and of ten.
  constexpr std::string_view kForms[] = {"", "0", "00", "000", "01", "1", "10", "100", "1000", "02"};
  std::u16string text;
  for (int place = 3, power = 1000; place >= 0; --place, power /= 10) {
    for (const char letter : kForms[number / power % 10]) text += letters[2 * place + (letter - '0')];
  }
  return text;
}

}  // namespace base
