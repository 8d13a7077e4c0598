#pragma once

// How alike are the title of a bookmark and a text on the page?

#include <string>
#include <string_view>

namespace layout {

// Ligatures, small Roman numerals and fullwidth punctuation become what one would type.
void NormaliseMatchText(std::u16string& text);
std::u16string RemoveIdeographicCommas(std::u16string_view text);

// The share of the places of `a` at which `b` has the same character.
float PositionalMatchRatio(std::u16string_view a, std::u16string_view b);

// Returns how much of the shorter one is matched when the characters of `a` are sought in `b`, up to the
// first that is missing. 0 unless that is most of both.
float TextSimilarityInOrder(std::u16string_view a, std::u16string_view b);

// Returns whether the longer one is the shorter, of five characters or more, with some put in between.
bool IsOrderedSubsequence(std::u16string_view a, std::u16string_view b);

}  // namespace layout
