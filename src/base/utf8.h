#pragma once

// Code points in UTF-8 and UTF-16.

#include <string>
#include <string_view>

#include "base/wide_string.h"

namespace base {

inline constexpr char32_t kLastCodePoint = 0x10FFFF;
inline constexpr char16_t kReplacementCharacter = 0xFFFD;

constexpr bool IsSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDFFF; }
constexpr bool IsHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
constexpr bool IsLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }

constexpr char32_t CombineSurrogates(char32_t high, char32_t low) {
  return 0x10000 + ((high & 0x3FF) << 10) + (low & 0x3FF);
}

// The code point at `index`, which moves on behind it. A lone surrogate is answered as it stands.
constexpr char32_t NextCodePoint(std::u16string_view text, size_t& index) {
  const char32_t unit = text[index++];
  if (!IsHighSurrogate(unit) || index == text.size() || !IsLowSurrogate(text[index])) return unit;
  return CombineSurrogates(unit, text[index++]);
}

// One unit or a surrogate pair; U+FFFD for what lies beyond Unicode.
void AppendUtf16CodePoint(std::u16string& text, char32_t code_point);

bool IsValidUtf8(std::string_view text);

}  // namespace base

void AppendUtf8CodePoint(std::string& text, char32_t code_point);

// Loses nothing: a lone surrogate takes three bytes, which Utf8Decoder reads back.
CJXQ_ByteString WideStringToUtf8(std::u16string_view text);

// Writes well-formed UTF-8 for the world outside: lone surrogates are dropped.
std::string Utf16ToUtf8String(std::u16string_view text);

// Decodes UTF-8 as it arrives, byte by byte. Stray bytes and unfinished sequences are dropped.
class Utf8Decoder {
 public:
  void Input(char byte);
  void AppendCodePoint(char32_t code_point) { base::AppendUtf16CodePoint(text_, code_point); }

  // The text so far; the decoder starts anew.
  CJXQ_WideString Take();

 private:
  CJXQ_WideString text_;
  char32_t partial_ = 0;
  int pending_bytes_ = 0;
};
