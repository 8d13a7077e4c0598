#pragma once

// What all searches take for the same text, and for a whole word.

#include <string>
#include <string_view>
#include <vector>

namespace pdf {

// The text as somebody would type it: the letters of a ligature, the ideograph for a radical that looks like
// it, SARA AM as one letter. `places`, if given, gets the index in `text` of each unit of the result.
std::u16string AsTyped(std::u16string_view text, std::vector<size_t>* places = nullptr);

// Returns whether two neighbours belong to one word. Signs and scripts without blanks end a word, and so does
// Korean, which puts endings behind any word.
bool AreInOneWord(char32_t a, char32_t b);

}  // namespace pdf
