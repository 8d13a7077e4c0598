#pragma once

// Glyph names and the characters they stand for, by the Adobe Glyph List.

#include <string_view>

// Also reads "uni20AC", "u1D400" and "f_i", and ignores a variant's suffix ("A.sc"). Returns 0 for an unknown
// name.
char32_t GlyphNameToUnicode(std::string_view name);

// The name that the standard fonts use, else the first in the list; empty if there is none.
std::string_view GlyphNameFromUnicode(char32_t unicode);

bool IsZapfDingbatsGlyphName(std::string_view name);

namespace pdf {

// The list leaves these out: "a65" is a dingbat only in ZapfDingbats, and mostly the letter A elsewhere.
char16_t DingbatNameToUnicode(std::string_view name);

// Mathematical fonts have signs in several sizes: "summationdisplay", "parenleftBigg". Returns the character
// of the sign, or 0 for other names.
char32_t SizedSignToUnicode(std::string_view name);

}  // namespace pdf
