#pragma once

#include <cstdarg>
#include <cstdint>

#include "base/engine_string.h"

class CJXQ_WideString;
using CJXQ_ByteView = std::string_view;

// The 8-bit string: PDF names, keys and strings, paths, binary data. It may hold zero bytes.
class CJXQ_ByteString : public base::EngineString<CJXQ_ByteString, char> {
 public:
  using EngineString::EngineString;

  // Encodes text in the system code page, which is UTF-8.
  static CJXQ_ByteString FromUnicode(std::u16string_view text);

  // Works as printf, without "%n". A width or precision beyond all reason makes the whole result
  // "Bad width" or "Bad precision".
  [[nodiscard, gnu::format(printf, 1, 2)]] static CJXQ_ByteString Format(const char* format, ...);
  [[nodiscard]] static CJXQ_ByteString FormatV(const char* format, va_list arguments);

  // An empty `part` is found nowhere.
  int Find(std::string_view part, int start = 0) const;
  uint32_t ReadBigEndianU32(int offset = 0) const;
};

// The four bytes from `offset` on; those that are missing count as zero. Makes short words
// comparable in a switch.
constexpr uint32_t ReadBigEndianU32(std::string_view text, size_t offset = 0) {
  uint32_t value = 0;
  for (size_t i = 0; i < 4; ++i) {
    const bool present = offset < text.size() && i < text.size() - offset;
    value = value << 8 | (present ? static_cast<uint8_t>(text[offset + i]) : 0);
  }
  return value;
}

template <>
struct std::hash<CJXQ_ByteString> : base::StringHash {};
