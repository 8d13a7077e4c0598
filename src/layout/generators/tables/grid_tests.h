#pragma once

// Small questions about the lines of a table, without looking at its picture.

#include <map>
#include <optional>
#include <span>
#include <utility>

#include "layout/generators/tables/ruling_grid.h"
#include "layout/generators/tables/segment_grid.h"

namespace layout {

// Adds a value that is not yet there; answers whether it was new.
template <class T>
bool PushBackUnique(std::vector<T>& values, const T& value) {
  if (std::ranges::find(values, value) != values.end()) return false;
  values.push_back(value);
  return true;
}
inline bool VectorContainsInt(std::span<const int> values, int value) {
  return std::ranges::find(values, value) != values.end();
}

// The first record of that line; null when it has none.
const RulingRecord* FindRecord(std::span<const RulingRecord> records, int position);
// Whether both have records, and these lie side by side for more than a pixel.
bool RulingRecordsOverlap(std::span<const RulingRecord> records, int position, int other);

// The box is part of one line of the grid. `bounds` are those of the picture.
bool BoxLiesOnGridLine(const BitmapLineSet& positions, const PixelRect& bounds, const PixelRect& box);
// The box begins on one of the lines and ends on one, or a pixel behind it.
bool RowStartMatchesLine(const PixelRect& box, std::span<const int> rows);

// The separators are the edges of the picture alone, and a line runs one pixel inside.
bool IsOuterFrameOnly(const PixelRect& bounds, const BitmapLineSet& positions,
                      const BitmapLineSet& separators);
// More than eight pixels between two lines, or between a line and the edge of a picture of that height.
bool HasWideRowGap(int height, std::vector<int> rows);
// The frame around all that is ruled, but for the picture's own edges, is closed and leaves some of it free.
bool IsClosedGridBox(const KeyBitmap& bitmap);

// Lines of which nothing is drawn leave the grid.
void PruneUnusedGridLines(BitmapLineSet& positions, SegmentGrid& segments);

// ---- Ranges

// The usual distance of neighbours in whole units; of several the smallest. 0 for less than two ranges.
float MostFrequentGap(const CJXQDFLR_RangeList& ranges);
bool RangeListMeetsRange(const CJXQDFLR_IntRangeSet& ranges, CJXQDFLR_IntRange range);

}  // namespace layout
