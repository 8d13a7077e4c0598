#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "base/ascii.h"

namespace base {

enum class Case : uint8_t { Lower, Upper };

// The numeral is in lower case, with an "m" for every thousand. Empty for a number below 1.
inline std::string RomanNumeral(int64_t number) {
  static constexpr std::pair<int, std::string_view> kSigns[] = {
      {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
      {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
  std::string numeral;
  for (const auto& [value, sign] : kSigns) {
    for (; number >= value; number -= value) numeral += sign;
  }
  return numeral;
}

inline std::u16string RomanNumeral(int64_t number, Case letters) {
  std::u16string numeral;
  for (const char c : RomanNumeral(number)) numeral += letters == Case::Upper ? ToAsciiUpper(c) : c;
  return numeral;
}

}  // namespace base
