#pragma once

// What lies around the rulings of a region: a ground, margins, a block of its own.

#include "layout/generators/tables/table_region.h"

namespace layout {

// The box of the panel behind the section, if the rulings frame all of it.
std::optional<CJXQDFLR_Rect> FindBackgroundFrame(const TableRegion& region);

// The longest lines of both directions make a closed frame around nearly all of the region. `lines` is the
// extent of all rulings.
bool IsLineBoxFramed(const TableRegion& region, const PixelRect& lines);

// False when much text stands between an edge of the rulings and that of the region.
bool CheckMarginStrips(const KeyBitmap& picture, const PixelRect& lines);

// A framed block from side to side, with something else before or behind it.
std::optional<PixelRect> FindDetachedBlock(const TableRegion& region);

}  // namespace layout
