/*
 * Classifies and folds characters by plain range comparisons, usable at compile time. The tests
 * take a char32_t, so narrower units widen to it; a negative char becomes a huge value and falls
 * outside the ranges. Folding and the comparisons without case build on these tests.
 */
#pragma once

// Character tests and case folding that know ASCII only and no locale, for 8-, 16- and 32-bit units.

#include <algorithm>
#include <string_view>

namespace base {

constexpr bool IsAsciiDigit(char32_t c) { return c >= '0' && c <= '9'; }
constexpr bool IsAsciiUpper(char32_t c) { return c >= 'A' && c <= 'Z'; }
constexpr bool IsAsciiLower(char32_t c) { return c >= 'a' && c <= 'z'; }
constexpr bool IsAsciiLetter(char32_t c) { return IsAsciiUpper(c) || IsAsciiLower(c); }
constexpr bool IsAsciiLetterOrDigit(char32_t c) { return IsAsciiLetter(c) || IsAsciiDigit(c); }
// The range from tab to carriage return also takes in line feed, vertical tab and form feed.
constexpr bool IsAsciiSpace(char32_t c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

template <class Char>
constexpr Char ToAsciiLower(Char c) {
  return IsAsciiUpper(c) ? static_cast<Char>(c - 'A' + 'a') : c;
}

template <class Char>
constexpr Char ToAsciiUpper(Char c) {
  return IsAsciiLower(c) ? static_cast<Char>(c - 'a' + 'A') : c;
}

// Returns 0 to 15, or -1 for what is no hexadecimal digit.
constexpr int HexDigitValue(char32_t c) {
  if (IsAsciiDigit(c)) return static_cast<int>(c - '0');
  // Folding first leaves one range to test: 'B' becomes 'b' and gives 11.
  c = ToAsciiLower(c);
  return c >= 'a' && c <= 'f' ? static_cast<int>(c - 'a' + 10) : -1;
}

inline constexpr char kUpperHexDigits[] = "0123456789ABCDEF";

constexpr bool EqualsNoCase(std::string_view a, std::string_view b) {
  // With both ends given, texts of different length are unequal.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return ToAsciiLower(x) == ToAsciiLower(y); });
}

constexpr bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }
constexpr bool Contains(std::u16string_view text, std::u16string_view part) {
  return text.find(part) != text.npos;
}

}  // namespace base
