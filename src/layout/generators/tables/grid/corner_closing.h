#pragma once

// Where two rulings end in a corner, one of them mostly went on and was lost: a line that broke off, or the
// missing edge of a cell.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns which of the short arms around a crossing are ruled.
PerSide<bool> GetCrossingArms(const KeyBitmap& bitmap, PixelPoint crossing);

// Draws one of the two lines that would close each such corner. Rulings that hang together and touch no edge
// of the picture are drawings in a cell: nothing is drawn within the boxes around them, which are returned.
std::vector<PixelRect> CloseCorners(TableRegion& region);

enum class AreaCheck : uint8_t { kMustNotBeCut, kMayBeCut };
// Rules a stretch between two crossings, which is one pixel thick, unless it would run through text or an
// area, or close beside another rule. Returns whether it did.
bool DrawGridSegment(const KeyBitmap& bitmap, const PixelRect& segment, AreaCheck areas);

}  // namespace layout
