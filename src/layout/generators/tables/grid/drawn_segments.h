#pragma once

// Finds out which stretches between the crossings of a region's lines are drawn, and drops lines that are
// not.

#include "layout/generators/tables/table_region.h"

namespace layout {

// At the picture's edges everything counts as drawn.
SegmentGrid BuildSegmentGrid(const KeyBitmap& bitmap, const BitmapLineSet& lines);

// Makes `region.segments` anew from the picture. Stubs do not count, and lines without segments leave the
// grid.
void RebuildSegments(TableRegion& region);

// Lines that touch none of the lines across them leave the grid.
void DropUnconnectedLines(TableRegion& region);

// Draws what the records tell into the picture.
void MarkRulingLinesInBitmap(TableRegion& region);

// Returns how many lines are long, or were in the first picture, dashes included.
PerAxis<int> CountSolidLines(const TableRegion& region);

}  // namespace layout
