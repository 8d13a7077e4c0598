#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Mends the lines that run along `axis`: dashes become solid, gaps close where nothing speaks against it, and
// a line is added where many lines across end side by side. What lies in `drawings` is left alone.
void CompleteAxisLines(TableRegion& region, Axis axis, std::span<const PixelRect> drawings);

// Returns false for a gap from one line across to the next, if both of these go on through the line: it is
// meant to be open.
bool IsGapFillable(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange gap,
                   const std::vector<int>& lines_across);

}  // namespace layout
