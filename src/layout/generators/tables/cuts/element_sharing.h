#pragma once

// Which elements belong to which side of a cut?

#include "layout/generators/tables/element_checks.h"

namespace layout {

// Returns those whose pixels lie in the first box, or in the second.
SidedElements SortElementsIntoCellRects(const TableRegion& region, ElementSpan elements,
                                        const PixelRect& first, const PixelRect& second);

// Returns those that lie wholly above the middle of the box, and below it; or, for a cut along Y, left and
// right of it. Elements without a box are left out. Text counts as high as its font.
SidedElements SplitElementsByMidline(ElementSpan elements, const CJXQDFLR_Rect& box, Axis axis);

struct InsideOutside {
  ElementList inside, outside;
};
// Inside is what has more than half of its pixels there.
InsideOutside SplitElementsByRect(const TableRegion& region, ElementSpan elements, const PixelRect& box);

}  // namespace layout
