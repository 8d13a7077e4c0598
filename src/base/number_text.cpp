#include "base/number_text.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "base/ascii.h"

namespace {

template <class Integer, class View>
Integer ReadInteger(View text) {
  const bool negative = text.starts_with('-');
  Integer value = 0;
  for (const auto c : text.substr(negative)) {
    if (!base::IsAsciiDigit(c) || value >= std::numeric_limits<Integer>::max() / 10) break;
    value = value * 10 + (c - '0');
  }
  return negative ? -value : value;
}

constexpr bool IsSign(char32_t c) { return c == '+' || c == '-'; }

}  // namespace

int32_t ByteStringToInt(std::string_view text) { return ReadInteger<int32_t>(text); }
int64_t ByteStringToInt64(std::string_view text) { return ReadInteger<int64_t>(text); }
int32_t WideStringToInt(std::u16string_view text) { return ReadInteger<int32_t>(text); }

float StringToFloat(std::string_view text) {
  static constexpr double kPlaces[] = {1e-1, 1e-2, 1e-3, 1e-4, 1e-5, 1e-6, 1e-7, 1e-8, 1e-9, 1e-10, 1e-11};
  const auto digit = [](char c) { return static_cast<double>(static_cast<signed char>(c) - '0'); };

  size_t i = 0;
  while (i < text.size() && IsSign(text[i])) ++i;
  // Rounded only once, at the end: otherwise numbers would creep each time that they are read and written.
  double value = 0;
  for (; i < text.size() && text[i] != '.'; ++i) value = value * 10 + digit(text[i]);
  for (const double place : kPlaces) {
    if (++i >= text.size()) break;
    value += digit(text[i]) * place;
  }
  return static_cast<float>(text.starts_with('-') ? -value : value);
}

float WideStringToFloat(std::u16string_view text, size_t* used) {
  size_t i = !text.empty() && IsSign(text[0]);
  const auto at_digit = [&] { return i < text.size() && base::IsAsciiDigit(text[i]); };

  float value = 0;
  while (at_digit()) value = static_cast<float>(value * 10.0 + (text[i++] - '0'));
  if (i < text.size() && text[i] == '.') {
    ++i;
    for (float place = 0.1f; at_digit(); place *= 0.1f) value += static_cast<float>(text[i++] - '0') * place;
  }
  if (used) *used = i;
  return text.starts_with('-') ? -value : value;
}

base::ParsedNumber ParseNumber(std::string_view text) {
  const bool negative = text.starts_with('-');
  size_t end = !text.empty() && IsSign(text[0]);
  uint64_t magnitude = 0;
  for (; end < text.size() && base::IsAsciiDigit(text[end]); ++end) {
    if (magnitude <= UINT32_MAX) magnitude = magnitude * 10 + (text[end] - '0');
  }

  if (end < text.size() && (text[end] == '.' || text.find('.', end) != text.npos)) {
    return {.is_integer = false, .real = StringToFloat(text)};
  }
  const uint64_t largest = negative ? uint64_t{INT32_MAX} + 1 : UINT32_MAX;
  if (magnitude > largest) return {.is_integer = false, .real = StringToFloat(text.substr(0, end))};
  const auto integer = static_cast<int32_t>(negative ? -magnitude : magnitude);
  return {.integer = integer, .real = static_cast<float>(integer)};
}

std::string FloatToChars(float value) {
  constexpr double kSixDigits = 100'000;
  constexpr int kFinestScale = 1'000'000;
  if (!std::isfinite(value)) return "0";

  const float magnitude = std::fabs(value);
  int scale = 1;
  double scaled = std::round(magnitude);
  while (scaled < kSixDigits && scale < kFinestScale) {
    scale *= 10;
    scaled = std::round(magnitude * static_cast<float>(scale));
  }
  if (scaled == 0) return "0";

  char text[64];  // the largest float has 39 digits
  char* const end =
      std::to_chars(text, std::end(text), std::copysign(scaled / scale, value), std::chars_format::fixed).ptr;
  return {text, end};
}

std::string IntToText(int64_t value, int radix) {
  if (radix < 2 || radix > 16) return {};
  char text[65];
  return {text, std::to_chars(text, std::end(text), value, radix).ptr};
}

std::u16string Int64ToWideText(int64_t value, int radix) {
  const std::string text = IntToText(value, radix);
  return {text.begin(), text.end()};
}

std::string FormatHex16(uint16_t value) {
  const char bytes[] = {static_cast<char>(value >> 8), static_cast<char>(value)};
  return base::ToHex({bytes, 2});
}

uint32_t HashWideString(std::u16string_view text, bool ignore_case) {
  uint32_t hash = 0;
  for (const char16_t unit : text) hash = hash * 1313 + (ignore_case ? base::ToAsciiLower(unit) : unit);
  return hash;
}

std::string base::ToHex(std::string_view bytes) {
  std::string text;
  text.reserve(2 * bytes.size());
  for (const uint8_t byte : bytes) text += {kUpperHexDigits[byte >> 4], kUpperHexDigits[byte & 15]};
  return text;
}
