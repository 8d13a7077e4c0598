#pragma once

// Numbers read from text and written as text, without any locale.

#include <cstdint>
#include <string>
#include <string_view>

// An optional "-" and decimal digits, up to the first other character. Digits that might
// overflow are ignored.
int32_t ByteStringToInt(std::string_view text);
int64_t ByteStringToInt64(std::string_view text);
int32_t WideStringToInt(std::u16string_view text);

// A PDF real, without exponent. Never fails: characters are not checked to be digits.
float StringToFloat(std::string_view text);

// Reads up to the first character that is not part of a number, and tells in `used` how many were.
float WideStringToFloat(std::u16string_view text, size_t* used = nullptr);

namespace base {

struct ParsedNumber {
  bool is_integer = true;
  int32_t integer = 0;  // when is_integer
  float real = 0;       // always
};

}  // namespace base

// A PDF number: an integer unless it has a ".". Integers up to 2^32 - 1 wrap around, since flag
// words are often written unsigned; larger ones become reals.
base::ParsedNumber ParseNumber(std::string_view text);

// A PDF real: about six significant digits, at most six behind the point, no exponent and no
// trailing zeros. NaN and infinity are "0".
std::string FloatToChars(float value);

// Writes lower-case digits; returns an empty text for a radix outside 2 to 16.
std::string IntToText(int64_t value, int radix = 10);
std::u16string Int64ToWideText(int64_t value, int radix = 10);

// Writes four upper-case hexadecimal digits.
std::string FormatHex16(uint16_t value);

// The hash by which XFA tables store names.
uint32_t HashWideString(std::u16string_view text, bool ignore_case = false);

namespace base {

// Two upper-case hexadecimal digits for each byte.
std::string ToHex(std::string_view bytes);

}  // namespace base
