/*
 * Turns Roman and Chinese numerals into numbers. Both Roman readers build on
 * RomanNumeralDigitValue: ParseRomanNumeral checks a few rules while it adds up, whereas
 * IsRomanNumeral adds up blindly and then compares the text with the proper spelling of the sum.
 * Failure is an empty optional or, for ChineseNumeralValue, 0.
 */
#include "layout/framework/characters/numerals.h"

#include "base/ascii.h"
#include "base/roman_numerals.h"
#include "base/text/unicode_classes.h"
#include "layout/framework/characters/char_tables.h"

namespace layout {

std::optional<int> RomanNumeralDigitValue(char32_t c) {
  constexpr int kOfLetters[] = {1, 5, 10, 50, 100, 500, 1000};
  constexpr int kOfNumerals[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 50, 100, 500, 1000};
  // Sixteen capital numerals are followed by sixteen small ones in the same order, so the
  // remainder serves both: Ⅻ has offset 11 and ⅻ offset 27, and both give 12.
  if (base::InRange(c, U'Ⅰ', U'ⅿ')) return kOfNumerals[(c - U'Ⅰ') % std::size(kOfNumerals)];
  const std::optional<int> letter = CharSet(U"IVXLCDM").IndexOf(base::ToAsciiUpper(c));
  return letter ? std::optional(kOfLetters[*letter]) : std::nullopt;
}

// Each digit is held back until the next is known, since that decides its sign: "XIV" is 10 - 1 +
// 5 = 14.
std::optional<int> ParseRomanNumeral(std::u16string_view text) {
  std::optional<int> digit = RomanNumeralDigitValue(CharAt(text, 0));
  if (!digit) return std::nullopt;

  int total = 0, repeats = 0, subtractions = 0;
  std::optional<int> previous;
  for (const char16_t c : text.substr(1)) {
    const std::optional<int> next = RomanNumeralDigitValue(c);
    if (!next) return std::nullopt;
    if (*digit < *next) {
      const bool is_power_of_ten = digit == 1 || digit == 10 || digit == 100 || digit == 1000;
      // Only a single power of ten may be taken away, and from at most ten times itself: "IX"
      // passes, but "IIX", "VX" and "IC" fail.
      if (++subtractions + repeats > 1 || !is_power_of_ten || *next > 10 * *digit) return std::nullopt;
      total -= *digit;
    } else {
      repeats = digit == next ? repeats + 1 : 0;
      const bool adds_what_was_taken = previous && *previous < *digit && *next >= *previous;  // "IXI"
      // Two repeats make three equal digits, so "III" passes and "IIII" fails.
      if (repeats > 2 || adds_what_was_taken) return std::nullopt;
      total += *digit;
      subtractions = 0;
    }
    previous = digit;
    digit = next;
  }
  return total + *digit;
}

bool IsRomanNumeral(std::u16string_view text) {
  constexpr size_t kLongest = std::string_view("MMMMDCCCLXXXVIII").size();
  constexpr int kGreatest = 4999;
  if (text.size() > kLongest) return false;

  int value = 0;
  for (size_t index = 0; index < text.size(); ++index) {
    const int digit = RomanNumeralDigitValue(text[index]).value_or(0);
    // Wrong orders still give a sum: "IIX" makes 1 - 1 + 10 = 10, and fails below because 10 is
    // spelled "x". An empty text sums to 0 and fails the range.
    value += digit < RomanNumeralDigitValue(CharAt(text, index + 1)).value_or(0) ? -digit : digit;
  }
  if (value < 1 || value > kGreatest) return false;
  // Only the text is put in small letters, so this relies on base::RomanNumeral giving small ones.
  return std::ranges::equal(text, base::RomanNumeral(value), {}, base::ToAsciiLower<char16_t>);
}

std::optional<int> ChineseDigitIndex(char32_t c) {
  return CharSet(U"一二三四五六七八九十\u2F00\u2F06\u2F17\u2F0B").IndexOf(c);
}

int ChineseNumeralValue(std::u16string_view text) {
  int64_t total = 0;
  int digits = 0;
  for (const char16_t c : text) {
    std::optional<int> value = GetChineseNumeralMap().Find(c);
    if (!value) value = GetFormalChineseNumeralMap().Find(c);
    if (!value) return 0;
    if (*value < 10) {
      // Digits in a row form a decimal number until a unit multiplies them: 二十一 is 2 * 10 + 1,
      // 二〇二一 grows to 2021.
      digits = AppendDigit(digits, *value);
    } else {
      // A unit without a digit before it counts once, so 十五 is 15.
      total += int64_t{*value} * std::max(digits, 1);
      digits = 0;
    }
  }
  return static_cast<int>(std::min<int64_t>(total + digits, std::numeric_limits<int>::max()));
}

}  // namespace layout
