#pragma once

// Type 3 fonts as text is typed in them.

#include <memory>

#include "pdf/font/fonts/fwd.h"

namespace pdf {

struct FontInEms {
  std::shared_ptr<CJXQPDF_Font> font;
  // Text that was shown at a size of 1 is as large at this size. Below 0: it stands on its head in the font's
  // space, and the text matrix of the page turns it upright.
  float size = 1;
};

// Many programs draw the glyphs of a Type 3 font in pixels, and upside down. Letters of other fonts do not
// fit in between, and a size of 1 says nothing to a reader. Makes a font with the same glyphs that is
// measured as all others are, and adds it to the document. Any other font is returned as it is.
FontInEms MeasureInEms(CJXQPDF_Document& document, const std::shared_ptr<CJXQPDF_Font>& font);

// Makes a font with all that `font` shows and one letter more, drawn as `face` has it, and adds it to the
// document. With that letter in a font of another kind, other programs would take its word apart: they guess
// the size of text in Type 3 fonts. Null if the letter can't be had.
std::shared_ptr<CJXQPDF_Font> WithLetter(CJXQPDF_Document& document, const CJXQPDF_Type3Font& font,
                                         char16_t letter, const CJXQ_Font& face);

}  // namespace pdf
