#pragma once

// The outer lines that a half-ruled table lacks. Cells can only be cut where they exist.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Adds them. False when the region is open in a way that no table is.
bool CompleteOuterFrame(TableRegion& region);

// The upper and the lower edge of a table's shaded head become lines, unless text lies across.
void AddBandEdgeRulings(TableRegion& region, const PixelRect& head);

// A line one pixel inside the region's edge moves there.
void SnapEdgeRulingsToBorder(TableRegion& region, Axis axis);

// Looks at the region at twice the scale, and takes longer runs alone for rulings. Returns whether there is a
// frame then, which it completes.
bool RetryWithStrictRulings(TableRegion& region);

}  // namespace layout
