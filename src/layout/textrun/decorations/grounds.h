#pragma once

// What lies behind text, and between it and a fill. Whether a fill or a stroke can be seen depends on it.

#include "layout/elements/element_access.h"

namespace layout {

// The block that is the ground of an element: the one that it names, else the nearest one around it. Null
// when it stands on the paper.
const CJXQDFLR_StructureElement* FindBackgroundBlock(const CJXQDFLR_StructureElement& element);

// Returns whether the text block of a line stands on a ground of another colour.
bool IsOverOtherColoredBackground(const CJXQDFLR_StructureElement& line, Argb color);

// Returns whether any of the blocks shows another colour between the fill and the text, where these overlap.
bool IsPaintedOverBetween(ElementSpan fill, const CJXQDFLR_TextElement& text, Argb color,
                          StructureSpan blocks);

}  // namespace layout
