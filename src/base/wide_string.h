#pragma once

#include <cstdarg>
#include <vector>

#include "base/byte_string.h"
#include "base/engine_string.h"

using CJXQ_WideView = std::u16string_view;

// UTF-16 text: everything that is not PDF syntax.
class CJXQ_WideString : public base::EngineString<CJXQ_WideString, char16_t> {
 public:
  using EngineString::EngineString;

  static CJXQ_WideString FromLocal(std::string_view text);  // the system code page
  static CJXQ_WideString FromUTF8(std::string_view text);
  static CJXQ_WideString FromLatin1(std::string_view text);  // each byte is its own code
  static CJXQ_WideString FromUTF16LE(std::string_view bytes);
  static CJXQ_WideString FromUTF16BE(std::string_view bytes);

  // Works as CJXQ_ByteString::Format, but "%s" takes wide text (const char16_t*) and "%S" or "%hs" 8-bit
  // text.
  [[nodiscard]] static CJXQ_WideString Format(const char16_t* format, ...);
  [[nodiscard]] static CJXQ_WideString FormatV(const char16_t* format, va_list arguments);

  // An empty `part` is found at `start`.
  int Find(std::u16string_view part, int start = 0) const;

  int GetInteger() const;
  float GetFloat() const;
  CJXQ_ByteString UTF8Encode() const;
  CJXQ_ByteString UTF16LE_Encode(bool terminate = false) const;
};

// Returns the pieces up to each separator. Nothing behind the last one is no piece.
std::vector<CJXQ_WideString> SplitWideText(std::u16string_view text, char16_t separator);

template <>
struct std::hash<CJXQ_WideString> : base::StringHash {};
