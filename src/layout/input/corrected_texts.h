#pragma once

#include "layout/framework/fwd.h"

namespace layout {

// Both change what single characters of the page say, and run before there are any elements.

// Gives the letters the accents that were painted as glyphs of their own.
void JoinAccents(CJXQDFLR_RecognizeContext& context);

// Some programs say in /ActualText which letters a glyph shows that the font has no right name for, such as a
// ligature.
void TakeActualTexts(CJXQDFLR_RecognizeContext& context);

}  // namespace layout
