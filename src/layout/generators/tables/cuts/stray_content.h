#pragma once

// Finds what lies in a region but does not belong to its table. loose_parts.h splits it off.

#include "layout/generators/tables/cuts/loose_parts.h"

namespace layout {

// Returns the areas that reach across the edge of the rulings, without that of the head.
StraddlingBoxes CollectStraddlingElements(const TableRegion& region, const std::optional<PixelRect>& head);

// Returns whether text stands beside the rulings, which are a table without it.
bool DetectContentOutsideBox(const TableRegion& region);

// Returns whether nothing but a few rules lies beyond the first outer line that is not on the region's edge.
bool IsOuterStripFree(const TableRegion& region);
// Returns whether rulings reach far out of the frame that the outer lines make.
bool DetectOverhangingRulings(const TableRegion& region);

}  // namespace layout
