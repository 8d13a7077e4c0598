#pragma once

// Line ends and paragraph ends in a row of words.
//
// Words that are set anew carry two ends: a line that is to stay as it is ends with an LF and a CR, and a
// paragraph, also behind its last line's end, with a CR and an LF. Both halves are words that no font shows.
// Where lines are broken anew, paragraph ends are all there is, and text from elsewhere may end them with one
// of the two units.

#include <string_view>
#include <vector>

#include "pdf/edit/text/records.h"

namespace pdf {

inline constexpr std::u16string_view kLineEnd = u"\n\r";
inline constexpr std::u16string_view kParagraphEnd = u"\r\n";

constexpr bool IsBreakUnit(char32_t unit) { return unit == '\n' || unit == '\r'; }
// Returns whether the word is half of an end, or a glyph of a page whose font calls it a line end.
inline bool IsBreakWord(const CJXQPVT_Word& word) { return IsBreakUnit(word.character); }
// Returns whether the word is half of one of the two ends.
inline bool IsHalfBreak(const CJXQPVT_Word& word) {
  return IsBreakWord(word) && word.props.char_code == kNoCharCode;
}

// Returns whether `end`, one of the two above, begins with this word.
inline bool IsBreakAt(const std::vector<CJXQPVT_Word>& words, size_t index, std::u16string_view end) {
  return index + 1 < words.size() && IsHalfBreak(words[index]) && IsHalfBreak(words[index + 1]) &&
         words[index].character == end[0] && words[index + 1].character == end[1];
}

// `look` has the properties for what is typed behind the end.
inline void AppendBreak(std::vector<CJXQPVT_Word>& words, std::u16string_view end, CJXQPVT_Word look = {}) {
  look.props.char_code = kNoCharCode;
  for (const char16_t unit : end) {
    look.character = look.code_point = unit;
    words.push_back(look);
  }
}

}  // namespace pdf
