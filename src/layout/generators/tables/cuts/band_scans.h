#pragma once

// What stands in the bands between the rulings of a region.

#include "layout/generators/tables/marks/mark_profile.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether the row has no mark at all. False for a row outside the picture.
bool IsRowEmpty(const KeyBitmap& picture, int row);
// The first such row from `row` on, before `end`; `end` may lie above it.
std::optional<int> FindEmptyRow(const KeyBitmap& picture, int row, int end);

// The columns of the picture in which the band has content: neither rulings alone nor a ground.
CJXQDFLR_IntRangeSet CollectBandInkRuns(const KeyBitmap& picture, const MarkProfile& profile,
                                        const BitmapLineSet& lines, const PixelRect& band);

// Returns whether the row between two neighbouring lines has another number of gaps than the one above and
// the one below. False when there are no such rows.
bool IsMiddleBandDistinct(const KeyBitmap& picture, const BitmapLineSet& lines, int upper, int lower);

// Where pixels that rulings stand on are on the page: see MapRulingPixelsToPage.
using RulingPlaces = PerAxis<std::map<int, float>>;
// The box of a band, as exactly as its rulings tell. Null when it misses the grid.
CJXQDFLR_Rect BandOnPage(const TableRegion& region, const RulingPlaces& places, const PixelRect& band);
// Returns whether the box of an element lies in that of a band, or sticks out of it only a little.
bool LiesInBand(const CJXQDFLR_Rect& band, const CJXQDFLR_Rect& box);

}  // namespace layout
