#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// A frame may be drawn as thin bars, which count as areas. If nearly all thin bars of the region lie along
// its edges, they become rulings, and the edges are ruled from corner to corner. Returns whether they did.
bool PromoteEdgeFramePaths(TableRegion& region);

// Rules the other two edges of a region that has a line on each of two opposite ones.
void CompleteMissingFrameAxis(TableRegion& region);

// A solid block is no crowd of rulings. Lines that are ruled nowhere else leave the grid; full ones are
// spared.
void EraseRulingMarksInRect(TableRegion& region, const PixelRect& box);

}  // namespace layout
