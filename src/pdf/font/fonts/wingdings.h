#pragma once

#include <cstdint>

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// A character of ordinary Unicode fonts that looks like the Wingdings sign with this code: a bullet for the
// pictures that have none, and 0 for a code without a sign.
char16_t WingdingsLookAlike(uint32_t code);

// Returns whether the letters of a font are pictures, as those of Wingdings, Webdings and Zapf Dingbats.
bool HasPicturesForLetters(const CJXQPDF_Font& font);
// The same, or whether they are Greek, as those of Symbol.
bool HasSignsForLetters(const CJXQPDF_Font& font);

}  // namespace pdf
