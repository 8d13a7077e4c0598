#pragma once

// What the rulings of a region look like as a whole.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Tiles: along a thin strip, the one edge is ruled where the other is not.
bool IsAlternatingStripPattern(const TableRegion& region);

// All four sides of the box are ruled.
bool IsClosedFrame(const KeyBitmap& picture, const PixelRect& box);
// The same, and no inner line of the region is longer than the box.
bool IsBoxFullyFramed(const TableRegion& region, const PixelRect& box);

// Rulings around most of a page, of which hardly any inner one runs through.
bool IsPageSizedOpenGrid(const TableRegion& region);

// The rulings reach to the edges of the region but for a thin margin without text.
bool LineBoxFillsRegion(const TableRegion& region, const PixelRect& lines);

// Framed blocks from side to side, one below the other, where what is between them is unlike both. Empty
// when that is not so.
std::vector<PixelRect> FindStackedRuledBlocks(const TableRegion& region);

// Lines run through the region both ways, though its frame is open.
bool AreRulingsSolid(const TableRegion& region);

// Exactly three sides of the frame are drawn.
bool HasThreeLongOuterRulings(const TableRegion& region);

}  // namespace layout
