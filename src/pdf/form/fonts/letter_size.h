#pragma once

#include <cstdint>

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// Returns the code of a letter, also in embedded fonts of which only the encoding tells it; kNoCharCode if
// there is none.
uint32_t CodeOfLetter(const CJXQPDF_Font& font, char16_t letter);

// How many times as large letters are that one sees to be larger, and that can't be so by their design.
inline constexpr float kVisiblyLarger = 1.08f, kPlainlyLarger = 1.3f;

// Returns how much larger than those of `other` the letters of `font` are at the same font size. 1 unless
// one is at least `difference` times as large: some programs embed fonts whose letters are twice as large as
// text in them claims.
float LetterSizeAgainst(const CJXQPDF_Font& font, const CJXQPDF_Font& other, float difference);

}  // namespace pdf
