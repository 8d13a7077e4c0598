#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace pdf {

struct RtfToken {
  enum class Kind { End, GroupStart, GroupEnd, Word, Text };
  Kind kind = Kind::End;
  std::string_view word{};         // without its backslash and parameter; one sign for the control symbols
  std::optional<int> parameter{};  // of a word; large ones saturate
  std::string text{};              // bytes, in the code page of the font
};

// Cuts RTF into braces, control words and text. Nothing is refused: what makes no sense is text.
class RtfTokenizer {
 public:
  explicit RtfTokenizer(std::string_view rtf) : rtf_(rtf) {}

  RtfToken Next();
  // Skips what follows a Unicode character for readers that know none. Each byte, escape or control word
  // counts as one; a brace ends it.
  void SkipFallback(int count);
  void SkipBytes(int count);

 private:
  bool IsAtEnd() const { return at_ >= rtf_.size(); }
  char Peek(size_t ahead = 0) const { return at_ + ahead < rtf_.size() ? rtf_[at_ + ahead] : '\0'; }
  RtfToken ReadWord();
  char ReadHexEscape();

  const std::string_view rtf_;
  size_t at_ = 0;
};

}  // namespace pdf
