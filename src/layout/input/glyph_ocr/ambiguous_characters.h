#pragma once

// Characters whose recognition proves little.

#include "layout/framework/fonts/glyph_readers.h"

namespace layout {

// Returns whether the character is often taken to lie that way when it does not, such as a symmetrical one.
bool IsOrientationAmbiguous(const GlyphReading& reading);
// Returns whether the character is so plain that any drawing may look like it: a stroke, a ring, a box.
bool IsShapeAmbiguous(char32_t c);
// Returns whether a piece of a rule may be read as it.
bool IsLineLikeChar(char32_t c);
// Returns whether it is a symbol for which a font is believed, whatever its glyph is read as.
bool IsAcceptedSymbol(char32_t c);

}  // namespace layout
