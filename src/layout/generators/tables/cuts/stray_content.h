#pragma once

// Finds what lies in a region but does not belong to its table. loose_parts.h splits it off.

#include "layout/generators/tables/cuts/loose_parts.h"

namespace layout {

// Areas that reach across the edge of the rulings; that of the head is none.
StraddlingBoxes CollectStraddlingElements(const TableRegion& region, const std::optional<PixelRect>& head);

// Text beside the rulings, which are a table without it.
bool DetectContentOutsideBox(const TableRegion& region);

// At the first outer line that does not lie on the region's edge there is nothing beyond, or but a few rules.
bool IsOuterStripFree(const TableRegion& region);
// Rulings reach far out of the frame that the outer lines make.
bool DetectOverhangingRulings(const TableRegion& region);

}  // namespace layout
