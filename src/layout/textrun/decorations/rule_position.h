#pragma once

#include "layout/basics/orientation.h"
#include "layout/elements/tree/kinds_and_codes.h"

namespace layout {

// Returns what a rule along a line of text would be by its height alone: kUnderline up to a third of the
// text, kOverline in the upper quarter and above, else kLineThrough.
Decoration ClassifyRulePosition(const CJXQDFLR_Rect& rule, const CJXQDFLR_Rect& text,
                                BlockOrientation orientation);

}  // namespace layout
