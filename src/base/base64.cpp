/*
 * Converts between bytes and Base64 text by moving bits through an integer, eight at a time on one
 * side and six on the other.
 */
#include "base/base64.h"

#include <cstdint>

namespace {

constexpr std::string_view kBase64Digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

}  // namespace

std::string Base64Encode(std::string_view bytes) {
  std::string text;
  text.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    uint32_t group = 0;
    for (size_t k = 0; k < 3; ++k) {
      group = group << 8 | (i + k < bytes.size() ? static_cast<uint8_t>(bytes[i + k]) : 0);
    }
    for (size_t k = 0; k < 4; ++k) {
      // One leftover byte gives two digits and two "=": "M" becomes "TQ==".
      text += k <= bytes.size() - i ? kBase64Digits[group >> (18 - 6 * k) & 0x3F] : '=';
    }
  }
  return text;
}

std::string Base64Decode(std::string_view text) {
  std::string bytes;
  uint32_t bits = 0;
  int bit_count = 0;
  for (const char c : text.substr(0, text.find('='))) {
    const size_t digit = kBase64Digits.find(c);
    if (digit == kBase64Digits.npos) continue;
    bits = bits << 6 | static_cast<uint32_t>(digit);
    bit_count += 6;
    if (bit_count < 8) continue;
    bit_count -= 8;
    // The cast drops bits already used. "TQ" holds 12 bits: the top 8 give "M", and the last 4 are
    // discarded.
    bytes += static_cast<char>(bits >> bit_count);
  }
  return bytes;
}
