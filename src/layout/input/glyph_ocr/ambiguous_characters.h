#pragma once

// Characters whose recognition proves little.

#include "layout/framework/fonts/glyph_readers.h"

namespace layout {

// The character is often taken to lie that way when it does not, such as a symmetrical one.
bool IsOrientationAmbiguous(const GlyphReading& reading);
// Such a character is so plain that any drawing may look like it: a stroke, a ring, a box.
bool IsShapeAmbiguous(char32_t c);
// What a piece of a rule is read as.
bool IsLineLikeChar(char32_t c);
// Symbols for which a font is believed, whatever its glyph is read as.
bool IsAcceptedSymbol(char32_t c);

}  // namespace layout
