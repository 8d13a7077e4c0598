#pragma once

// The words and strings of PDF syntax in memory: the core of the file parser, the content lexer and the
// token scanner. Nothing is copied or allocated for a word.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "pdf/core/file/char_type.h"

namespace pdf {

// A place in borrowed text.
class TextCursor {
 public:
  TextCursor() = default;
  explicit TextCursor(std::string_view text) : text_(text) {}

  bool AtEnd() const { return position_ == text_.size(); }
  uint8_t Peek() const { return text_[position_]; }  // not at the end
  uint8_t Next() { return text_[position_++]; }      // not at the end
  // Passes the next byte if it is this one.
  bool Skip(uint8_t byte) {
    if (AtEnd() || Peek() != byte) return false;
    ++position_;
    return true;
  }

  size_t position() const { return position_; }
  void Seek(size_t position) { position_ = std::min(position, text_.size()); }
  std::string_view text() const { return text_; }
  std::string_view Rest() const { return {text_.data() + position_, text_.size() - position_}; }
  std::string_view Since(size_t start) const { return {text_.data() + start, position_ - start}; }

 private:
  std::string_view text_;
  size_t position_ = 0;
};

enum class TokenKind : uint8_t {
  None,       // the end of the text
  Number,     // nothing but signs, points and digits
  Keyword,    // any other word
  Delimiter,  // one byte, or "<<" or ">>"
  Name,       // with its slash, undecoded
};

struct Token {
  std::string_view text;
  TokenKind kind = TokenKind::None;
};

inline void SkipWhiteSpaceAndComments(TextCursor& cursor) {
  while (!cursor.AtEnd()) {
    if (IsWhiteSpace(cursor.Peek())) {
      cursor.Next();
    } else if (cursor.Peek() == '%') {
      while (!cursor.AtEnd() && !IsLineEnd(cursor.Peek())) cursor.Next();
    } else {
      return;
    }
  }
}

// Leaves the cursor right behind the token.
inline Token ReadToken(TextCursor& cursor) {
  SkipWhiteSpaceAndComments(cursor);
  if (cursor.AtEnd()) return {};

  const size_t start = cursor.position();
  const uint8_t first = cursor.Next();
  if (first != '/' && IsDelimiter(first)) {
    if (first == '<' || first == '>') cursor.Skip(first);
    return {cursor.Since(start), TokenKind::Delimiter};
  }
  bool is_number = IsNumeric(first);
  while (!cursor.AtEnd() && IsWordByte(cursor.Peek())) is_number &= IsNumeric(cursor.Next());
  if (is_number) return {cursor.Since(start), TokenKind::Number};
  return {cursor.Since(start), first == '/' ? TokenKind::Name : TokenKind::Keyword};
}

// The decoded bytes of a string whose opening bracket has been read. The end of the text ends it too.
std::string ReadLiteralString(TextCursor& cursor);
std::string ReadHexString(TextCursor& cursor);

}  // namespace pdf
