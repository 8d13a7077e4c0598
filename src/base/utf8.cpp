/*
 * Converts between UTF-16 and UTF-8 one code point at a time. Both encoders read their text
 * through NextCodePoint and write through AppendUtf8CodePoint; they part ways over lone
 * surrogates. Utf8Decoder goes the other way, and keeps an unfinished sequence between calls of
 * Input until Take hands over the text.
 */
#include "base/utf8.h"

#include <bit>
#include <utility>

namespace base {

void AppendUtf16CodePoint(std::u16string& text, char32_t code_point) {
  if (code_point <= 0xFFFF) {
    text += static_cast<char16_t>(code_point);
  } else if (code_point <= kLastCodePoint) {
    // U+1F600 less 0x10000 is 0xF600, whose upper bits give 0xD83D. The low half, 0xDE00, needs no
    // subtraction, as 0x10000 has its lower ten bits clear.
    text += static_cast<char16_t>(0xD800 + ((code_point - 0x10000) >> 10));
    text += static_cast<char16_t>(0xDC00 + (code_point & 0x3FF));
  } else {
    text += kReplacementCharacter;
  }
}

// Only well-formed text comes back as it went: stray bytes, overlong forms and surrogates do not.
bool IsValidUtf8(std::string_view text) { return Utf16ToUtf8String(CJXQ_WideString::FromUTF8(text)) == text; }

}  // namespace base

void AppendUtf8CodePoint(std::string& text, char32_t code_point) {
  if (code_point > base::kLastCodePoint) code_point = base::kReplacementCharacter;
  constexpr uint8_t kLeadMarks[] = {0x00, 0xC0, 0xE0, 0xF0};
  // U+20AC passes two of the three bounds, so two bytes follow the lead: E2 82 AC.
  int following = (code_point >= 0x80) + (code_point >= 0x800) + (code_point >= 0x10000);
  text += static_cast<char>(kLeadMarks[following] | code_point >> 6 * following);
  while (following-- > 0) text += static_cast<char>(0x80 | (code_point >> 6 * following & 0x3F));
}

CJXQ_ByteString WideStringToUtf8(std::u16string_view text) {
  CJXQ_ByteString bytes;
  for (size_t i = 0; i < text.size();) AppendUtf8CodePoint(bytes, base::NextCodePoint(text, i));
  return bytes;
}

std::string Utf16ToUtf8String(std::u16string_view text) {
  std::string bytes;
  for (size_t i = 0; i < text.size();) {
    const char32_t code_point = base::NextCodePoint(text, i);
    if (!base::IsSurrogate(code_point)) AppendUtf8CodePoint(bytes, code_point);
  }
  return bytes;
}

void Utf8Decoder::Input(char character) {
  const auto byte = static_cast<uint8_t>(character);
  const int leading_ones = std::countl_one(byte);
  if (leading_ones == 0) {
    pending_bytes_ = 0;
    text_ += byte;
  } else if (leading_ones == 1) {
    if (pending_bytes_ == 0) return;
    partial_ = partial_ << 6 | (byte & 0x3F);
    if (--pending_bytes_ == 0) AppendCodePoint(partial_);
  } else if (leading_ones <= 6) {
    // A new lead byte replaces a sequence still open. For E2 the mask is 0x0F, and two bytes are
    // awaited.
    pending_bytes_ = leading_ones - 1;
    partial_ = byte & (0x7F >> leading_ones);
  }
}

CJXQ_WideString Utf8Decoder::Take() {
  // partial_ may stay, since the next lead byte overwrites it.
  pending_bytes_ = 0;
  return std::exchange(text_, {});
}
