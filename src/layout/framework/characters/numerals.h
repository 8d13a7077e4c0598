#pragma once

// The values of Roman and Chinese numerals.

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

namespace layout {

// The number with one more digit at its end; it stops growing at the greatest int.
constexpr int AppendDigit(int value, int digit) {
  return static_cast<int>(std::min<int64_t>(int64_t{value} * 10 + digit, std::numeric_limits<int>::max()));
}

// Reads I, V, X, L, C, D and M in either case, and Unicode's numerals such as Ⅻ.
std::optional<int> RomanNumeralDigitValue(char32_t c);
// Lenient: takes all those digits, and some forms that are no proper numerals, such as "VV".
std::optional<int> ParseRomanNumeral(std::u16string_view text);
// Returns whether it is Latin letters in either case that spell a number below 5000 in the one proper way.
bool IsRomanNumeral(std::u16string_view text);

// Returns 0 for 一 to 9 for 十, then the four radicals that look like numerals. Not the value.
std::optional<int> ChineseDigitIndex(char32_t c);
// Reads common or formal numerals, with units (二十一) or digit by digit (二〇二一). Returns 0 if there is
// anything else.
int ChineseNumeralValue(std::u16string_view text);

}  // namespace layout
