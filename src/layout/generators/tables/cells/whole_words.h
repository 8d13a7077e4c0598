#pragma once

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// `inside` are the characters of `text` that lie in `cell`. A word that sticks out of the cell goes whole to
// the side that has most of it, so the range returned may be longer, shorter or empty. It ends within a word
// only where that is longer than the cell, or where its script has no blanks.
CJXQDFLR_IntRange KeepWordsWhole(const CJXQDFLR_TextElement& text, CJXQDFLR_IntRange inside,
                                 const CJXQDFLR_Rect& cell);

}  // namespace layout
