#pragma once

// What lies around the rulings of a region: a ground, margins, a block of its own.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns the box of the panel behind the section, if the rulings frame all of it.
std::optional<CJXQDFLR_Rect> FindBackgroundFrame(const TableRegion& region);

// Returns whether the longest lines of both directions make a closed frame around nearly all of the region.
// `lines` is the extent of all rulings.
bool IsLineBoxFramed(const TableRegion& region, const PixelRect& lines);

// Returns false when much text stands between the rulings and an edge of the region.
bool CheckMarginStrips(const KeyBitmap& picture, const PixelRect& lines);

// Returns a framed block from side to side that has something else before or behind it.
std::optional<PixelRect> FindDetachedBlock(const TableRegion& region);

}  // namespace layout
