#pragma once

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// Returns how much larger than those of `other` the letters of `font` are at the same font size. 1 unless
// they plainly differ: some programs embed fonts whose letters are twice as large as text in them claims.
float LetterSizeAgainst(const CJXQPDF_Font& font, const CJXQPDF_Font& other);

}  // namespace pdf
