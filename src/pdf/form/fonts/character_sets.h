#pragma once

// Which charset does a character, a text or a font belong to, and which font serves a charset?

#include <string_view>

#include "pdf/font/fonts/font_types.h"

// Many scripts share punctuation and the like: with a `previous` charset other than kDefault that decides.
pdf::FontCharset CharsetOfChar(char32_t character, pdf::FontCharset previous = pdf::FontCharset::kDefault);

namespace pdf {

// The first character of a text that is not Western, with its charset; else the last one.
struct TellingChar {
  char32_t character = 0;
  FontCharset charset = FontCharset::kAnsi;
};
TellingChar CharsetOfText(std::u16string_view text);

// Returns whether the charset is of a script that has its own signs and proportions. Greek and Cyrillic share
// those of Latin.
bool HasOwnProportions(FontCharset charset);

}  // namespace pdf

// Returns the Chinese charset for the usual Chinese families, else the Western one.
pdf::FontCharset CharsetOfFontName(std::u16string_view name);

// Returns an empty text where any font will do.
std::u16string_view DefaultFontNameForCharset(pdf::FontCharset charset);
