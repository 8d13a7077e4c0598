/*
 * Decodes the two forms of PDF strings, literal and hexadecimal. Each reader starts behind the
 * opening bracket and takes bytes off the caller's cursor until the closing bracket or the end of
 * the text. The cursor then stands behind the last byte taken, so the caller can go on from there.
 */
#include "pdf/core/file/lexer.h"

#include "base/ascii.h"

namespace pdf {
namespace {

constexpr bool IsOctalDigit(uint8_t byte) { return byte >= '0' && byte <= '7'; }

// The backslash has been read.
void ReadEscape(TextCursor& cursor, std::string& bytes) {
  constexpr std::string_view kLetters = "nrtbf";
  constexpr std::string_view kMeanings = "\n\r\t\b\f";
  if (cursor.AtEnd()) return;

  const uint8_t first = cursor.Next();
  if (IsOctalDigit(first)) {
    int value = first - '0';
    // Takes at most three digits, so "\0534" gives 43, a "+", and then a plain "4". The cast below
    // keeps the low eight bits: "\777" is 511 and becomes 255.
    for (int digits = 1; digits < 3 && !cursor.AtEnd() && IsOctalDigit(cursor.Peek()); ++digits) {
      value = value * 8 + (cursor.Next() - '0');
    }
    bytes += static_cast<char>(value);
  } else if (IsLineEnd(first)) {
    // A backslash before a line end joins the two lines and adds nothing; CR LF counts as one line
    // end.
    if (first == '\r') cursor.Skip('\n');
  } else {
    // Any other byte stands for itself, which covers escaped brackets and the backslash.
    const size_t letter = kLetters.find(static_cast<char>(first));
    bytes += letter == kLetters.npos ? static_cast<char>(first) : kMeanings[letter];
  }
}

}  // namespace

std::string ReadLiteralString(TextCursor& cursor) {
  std::string bytes;
  size_t depth = 0;
  while (!cursor.AtEnd()) {
    const uint8_t byte = cursor.Next();
    if (byte == '\\') {
      ReadEscape(cursor, bytes);
      continue;
    }
    // Only the bracket that closes the string meets a depth of 0; inner pairs stay in the text.
    if (byte == ')' && depth-- == 0) break;
    if (byte == '(') ++depth;
    bytes += static_cast<char>(byte);
  }
  return bytes;
}

std::string ReadHexString(TextCursor& cursor) {
  std::string bytes;
  bool is_high_digit = true;
  while (!cursor.AtEnd()) {
    const uint8_t byte = cursor.Next();
    if (byte == '>') break;
    const int digit = base::HexDigitValue(byte);
    if (digit < 0) continue;
    if (is_high_digit) {
      // The high digit is stored at once, so an odd last digit counts as if a 0 followed: "4>"
      // gives 0x40.
      bytes += static_cast<char>(digit << 4);
    } else {
      bytes.back() = static_cast<char>(bytes.back() | digit);
    }
    is_high_digit = !is_high_digit;
  }
  return bytes;
}

}  // namespace pdf
