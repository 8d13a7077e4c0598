#pragma once

// Tests of the shape that the rulings of a region make.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether the region is a row of tiles: a thin strip, one edge of which is ruled where the other is
// not.
bool IsAlternatingStripPattern(const TableRegion& region);

// Returns whether all four sides of the box are ruled.
bool IsClosedFrame(const KeyBitmap& picture, const PixelRect& box);
// The same, and no inner line of the region is longer than the box.
bool IsBoxFullyFramed(const TableRegion& region, const PixelRect& box);

// Returns whether the rulings lie around most of a page, and hardly any inner one runs through.
bool IsPageSizedOpenGrid(const TableRegion& region);

// Returns whether the rulings reach the edges of the region but for a thin margin without text.
bool LineBoxFillsRegion(const TableRegion& region, const PixelRect& lines);

// Returns the framed blocks of a region that consists of such blocks from side to side, one below the other,
// with something else between them.
std::vector<PixelRect> FindStackedRuledBlocks(const TableRegion& region);

// Returns whether lines run through the region in both directions, though its frame is open.
bool AreRulingsSolid(const TableRegion& region);

// Returns whether exactly three sides of the frame are drawn.
bool HasThreeLongOuterRulings(const TableRegion& region);

}  // namespace layout
