#pragma once

// Words in equal runs, as files and clipboards want them; and runs of text into new words, as typing and
// pasting do.

#include <span>
#include <string>
#include <vector>

#include "base/function_ref.h"
#include "pdf/edit/text/records.h"

namespace editors {

// Returns whether a glyph is drawn for the word: not for the second half of a surrogate pair, nor for a
// letter that the glyph before draws too.
bool HasOwnGlyph(const CJXQPVT_Word& word);

// Returns whether the engine has set both on the same line.
bool AreOnOneLine(const CJXQPVT_Word& a, const CJXQPVT_Word& b);

// `same` compares neighbours.
std::vector<std::span<const CJXQPVT_Word>> RunsOf(
    std::span<const CJXQPVT_Word> words,
    base::FunctionRef<bool(const CJXQPVT_Word& previous, const CJXQPVT_Word& next)> same);

struct StyledRun {
  std::u16string text;
  CJXQPVT_WordProps props{};
  pdf::FontCharset charset = pdf::FontCharset::kDefault;
};

// Sets the font and the character code with which a character is shown; false leaves it out.
using FontChoice = base::FunctionRef<bool(char32_t character, CJXQPVT_WordProps& props)>;

// One word for each UTF-16 unit. Line ends need no font: they stay, without a character code.
std::vector<CJXQPVT_Word> WordsFrom(std::span<const StyledRun> runs, FontChoice choose_font);

}  // namespace editors
