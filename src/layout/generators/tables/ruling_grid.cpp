/*
 * Adds lines to the grid without letting a position occur twice along an axis. A merge first
 * stores the record and then offers its position, so a record can exist for a position that was
 * refused.
 */
#include "layout/generators/tables/ruling_grid.h"

namespace layout {

bool RulingGrid::HasLine(Axis axis, int position) const {
  return std::ranges::find(positions[axis], position) != positions[axis].end();
}

bool RulingGrid::AddLinePosition(Axis axis, int position, int line_count, bool sort_again) {
  if (position < 0 || position >= line_count || HasLine(axis, position)) return false;
  positions[axis].push_back(position);
  if (sort_again) SortAxisSeparators(axis);
  return true;
}

bool RulingGrid::MergeLineIntoAxisBucket(Axis axis, const RulingRecord& record, int line_count,
                                         bool sort_again) {
  // A known line takes over the new segments but keeps its own page position.
  const auto known = std::ranges::find(records[axis], record.position, &RulingRecord::position);
  if (known != records[axis].end()) {
    known->segments.AddAll(record.segments);
  } else {
    records[axis].push_back(record);
    if (sort_again) SortAxisBands(axis);
  }
  return AddLinePosition(axis, record.position, line_count, sort_again);
}

// Callers that add without sorting must call this before they rely on the order.
void RulingGrid::SortAxisSeparators(Axis axis) { std::ranges::sort(positions[axis]); }

void RulingGrid::SortAxisBands(Axis axis) {
  std::ranges::stable_sort(records[axis], {}, &RulingRecord::position);
}

}  // namespace layout
