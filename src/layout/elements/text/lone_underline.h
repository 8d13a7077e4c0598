#pragma once

#include "layout/elements/tree/structure_element.h"

namespace layout {

// Gives an underline without text the height of a line of text, most of it above the rule. `place` is the box
// of the rule, or of the line that it is alone in. Changes nothing where text runs from right to left.
void FitLoneUnderlineBox(CJXQDFLR_StructureElement& underline, const CJXQDFLR_Rect& place,
                         BlockOrientation orientation);

}  // namespace layout
