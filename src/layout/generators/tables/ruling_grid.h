#pragma once

// The rulings of a table region. A PerAxis member is indexed by the axis along which lines run: lines along X
// lie between the rows of the table, and their positions are rows of pixels in the region's picture.

#include "layout/elements/scans/bitmap_runs.h"

namespace layout {

// The stretches that one line covers, and where it lies on the page.
struct RulingRecord {
  RulingRecord(int position, CJXQDFLR_IntRange covered, float page_position)
      : position(position), page_position(page_position), segments{covered} {}

  int position;
  float page_position;            // in page space, across the line
  CJXQDFLR_IntRangeSet segments;  // which pixels along the line it covers
};

struct RulingGrid {
  // Ascending, but for what was added without sorting.
  BitmapLineSet positions;
  // The longest run of each line. A line may have one although it has left the grid, and the other way round.
  RunMaps lengths;
  PerAxis<std::vector<RulingRecord>> records;

  BitmapLineSet dotted;               // which positions are rows of dots
  BitmapLineSet extracted_positions;  // as they were first found

  const std::vector<int>& rows() const { return positions.x; }
  const std::vector<int>& columns() const { return positions.y; }
  bool HasLine(Axis axis, int position) const;

  // Both return whether the position is new and lies in a picture with `line_count` lines along the axis. The
  // second keeps the record in any case: a known line gets its segments.
  bool AddLinePosition(Axis axis, int position, int line_count, bool sort_again);
  bool MergeLineIntoAxisBucket(Axis axis, const RulingRecord& record, int line_count, bool sort_again);

  void SortAxisSeparators(Axis axis);
  void SortAxisBands(Axis axis);  // the records
};

}  // namespace layout
