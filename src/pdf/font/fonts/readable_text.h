#pragma once

#include <cstdint>

#include "base/wide_string.h"
#include "pdf/font/fonts/fwd.h"

namespace pdf {

// What a character code says to a reader: like CJXQPDF_Font::UnicodeFromCharCode, but a tab that draws
// nothing is a blank, as some maps call theirs, a radical is the ideograph that looks like it, and the
// private characters of symbol fonts are the signs that these fonts show. Editors, which look for the code of
// a character again, ask the font.
CJXQ_WideString ReadableTextOf(const CJXQPDF_Font& font, uint32_t code);

}  // namespace pdf
