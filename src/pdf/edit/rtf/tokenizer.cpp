/*
 * Moves one cursor forwards through the input and cuts a token off at each call of Next. Text is
 * gathered across hex escapes and line ends, so the two bytes of a character stay in one token.
 * SkipFallback and SkipBytes move the same cursor and thus act on what follows the last token.
 * Words are mostly views into the input, which must outlive them.
 */
#include "pdf/edit/rtf/tokenizer.h"

#include <algorithm>
#include <climits>

#include "base/ascii.h"

namespace pdf {
namespace {

constexpr bool IsLineEnd(char c) { return c == '\r' || c == '\n'; }

}  // namespace

RtfToken RtfTokenizer::Next() {
  // Line ends go first, so that a Text token has at least one byte and trailing ones give End.
  RtfToken token;
  while (IsLineEnd(Peek())) ++at_;
  while (!IsAtEnd()) {
    const char c = Peek();
    const bool is_escape = c == '\\' && Peek(1) == '\'';
    const bool is_structure = c == '{' || c == '}' || (c == '\\' && !is_escape);
    if (is_structure && !token.text.empty()) break;
    if (c == '\\' && !is_escape) return ReadWord();
    if (is_structure) {
      ++at_;
      return {.kind = c == '{' ? RtfToken::Kind::GroupStart : RtfToken::Kind::GroupEnd};
    }
    token.kind = RtfToken::Kind::Text;
    if (is_escape) {
      token.text += ReadHexEscape();
      continue;
    }
    ++at_;
    if (c == '\t') {
      token.text += "    ";
    } else if (!IsLineEnd(c)) {
      token.text += c;
    }
  }
  return token;
}

// Expects the cursor on the backslash. Takes up to two digits; with none the byte is 0.
char RtfTokenizer::ReadHexEscape() {
  at_ += 2;
  int value = 0;
  for (int i = 0; i < 2 && base::HexDigitValue(Peek()) >= 0; ++i)
    value = value * 16 + base::HexDigitValue(rtf_[at_++]);
  return static_cast<char>(value);
}

RtfToken RtfTokenizer::ReadWord() {
  RtfToken token{.kind = RtfToken::Kind::Word};
  const size_t begin = ++at_;
  while (base::IsAsciiLetter(Peek())) ++at_;
  if (at_ == begin) {  // a symbol; a line's end is a paragraph's too
    if (!IsAtEnd()) ++at_;
    token.word = rtf_.substr(begin, at_ - begin);
    if (!token.word.empty() && IsLineEnd(token.word[0])) token.word = "par";
    return token;
  }
  token.word = rtf_.substr(begin, at_ - begin);
  const bool is_negative = Peek() == '-' && base::IsAsciiDigit(Peek(1));
  if (is_negative) ++at_;
  if (base::IsAsciiDigit(Peek())) {
    // Clamping at each digit keeps the next multiplication far within 64 bits, however many digits
    // follow.
    int64_t value = 0;
    while (base::IsAsciiDigit(Peek())) value = std::min<int64_t>(value * 10 + (rtf_[at_++] - '0'), INT_MAX);
    token.parameter = static_cast<int>(is_negative ? -value : value);
  }
  // Just one blank belongs to the word; a second one is text.
  if (Peek() == ' ') ++at_;
  return token;
}

void RtfTokenizer::SkipFallback(int count) {
  while (count > 0 && !IsAtEnd() && Peek() != '{' && Peek() != '}') {
    if (IsLineEnd(Peek())) {
      ++at_;
      continue;
    }
    if (Peek() != '\\') {
      ++at_;
    } else if (Peek(1) == '\'') {
      ReadHexEscape();
    } else {
      ReadWord();
    }
    --count;
  }
}

void RtfTokenizer::SkipBytes(int count) {
  // The count is cut to what is left, and a negative one skips nothing.
  at_ += std::min(static_cast<size_t>(std::max(count, 0)), rtf_.size() - std::min(at_, rtf_.size()));
}

}  // namespace pdf
