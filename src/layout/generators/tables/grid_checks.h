#pragma once

// Tests of a table's lines that don't need its picture.

#include <map>
#include <optional>
#include <span>
#include <utility>

#include "layout/generators/tables/ruling_grid.h"
#include "layout/generators/tables/segment_grid.h"

namespace layout {

// Adds a value unless the list has it. Returns whether it was new.
template <class T>
bool PushBackUnique(std::vector<T>& values, const T& value) {
  if (std::ranges::find(values, value) != values.end()) return false;
  values.push_back(value);
  return true;
}
inline bool VectorContainsInt(std::span<const int> values, int value) {
  return std::ranges::find(values, value) != values.end();
}

// Returns the first record of the line at that position, or null.
const RulingRecord* FindRecord(std::span<const RulingRecord> records, int position);
// Returns whether two lines have records that lie side by side for more than a pixel.
bool RulingRecordsOverlap(std::span<const RulingRecord> records, int position, int other);

// Returns whether the box is part of one line of the grid. `bounds` are those of the picture.
bool BoxLiesOnGridLine(const BitmapLineSet& positions, const PixelRect& bounds, const PixelRect& box);
// Returns whether the box begins and ends on a row line, or one pixel below it.
bool RowStartMatchesLine(const PixelRect& box, std::span<const int> rows);
// Returns whether one piece of a line covers the range. `lines` holds the pieces by the place of their line;
// the line may lie a pixel beside `position`.
bool IsRangeCoveredNearPosition(int position, CJXQDFLR_IntRange range,
                                const std::map<int, CJXQDFLR_IntRangeSet>& lines);

// Returns whether the only separators are the edges of the picture, while another line runs one pixel inside
// them.
bool IsOuterFrameOnly(const PixelRect& bounds, const BitmapLineSet& positions,
                      const BitmapLineSet& separators);
// Returns whether two row lines, or a row line and the edge of a picture of that height, are more than eight
// pixels apart.
bool HasWideRowGap(int height, std::vector<int> rows);
// Returns whether the rulings inside the picture's edges have a closed frame that leaves part of the picture
// free.
bool IsClosedGridBox(const KeyBitmap& bitmap);

// Removes the lines of which nothing is drawn.
void PruneUnusedGridLines(BitmapLineSet& positions, SegmentGrid& segments);

// ---- Ranges

// Returns the most frequent distance between neighbours, in whole units. Of several the smallest; 0 for less
// than two ranges.
float MostFrequentGap(const CJXQDFLR_RangeList& ranges);
bool RangeListMeetsRange(const CJXQDFLR_IntRangeSet& ranges, CJXQDFLR_IntRange range);

}  // namespace layout
