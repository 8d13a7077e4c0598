#pragma once

// The classes of bytes in PDF syntax, for every lexer.

#include <array>
#include <cstdint>
#include <string_view>

namespace pdf {

enum class CharType : uint8_t { Regular, Numeric, Delimiter, WhiteSpace };

}  // namespace pdf

inline constexpr std::array<pdf::CharType, 256> PdfCharType = [] {
  std::array<pdf::CharType, 256> types{};
  // 0x80 and 0xFF are not white space in the standard, but damaged files use them so.
  for (const int byte : {0x00, 0x09, 0x0A, 0x0C, 0x0D, 0x20, 0x80, 0xFF}) {
    types[byte] = pdf::CharType::WhiteSpace;
  }
  for (const char byte : std::string_view("%()/<>[]{}")) types[byte] = pdf::CharType::Delimiter;
  for (const char byte : std::string_view("+-.0123456789")) types[byte] = pdf::CharType::Numeric;
  return types;
}();

namespace pdf {

constexpr bool IsWhiteSpace(uint8_t byte) { return PdfCharType[byte] == CharType::WhiteSpace; }
constexpr bool IsDelimiter(uint8_t byte) { return PdfCharType[byte] == CharType::Delimiter; }
constexpr bool IsNumeric(uint8_t byte) { return PdfCharType[byte] == CharType::Numeric; }
// Returns whether it is regular or numeric: what a word or name goes on with.
constexpr bool IsWordByte(uint8_t byte) { return PdfCharType[byte] <= CharType::Numeric; }
constexpr bool IsLineEnd(uint8_t byte) { return byte == '\r' || byte == '\n'; }

}  // namespace pdf
