#pragma once

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// How many times as large letters are that one sees to be larger, and that can't be so by their design.
inline constexpr float kVisiblyLarger = 1.06f, kPlainlyLarger = 1.3f;

// Returns how much larger than those of `other` the letters of `font` are at the same font size. 1 unless
// one is at least `difference` times as large: some programs embed fonts whose letters are twice as large as
// text in them claims.
float LetterSizeAgainst(const CJXQPDF_Font& font, const CJXQPDF_Font& other, float difference);

}  // namespace pdf
