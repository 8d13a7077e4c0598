#pragma once

// What the rules of columns ask each other.

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// The characters of an area; of size 0 where it has none, so that every gap is wide.
inline CharSize CharactersOf(const Area& area) { return area.Characters().value_or(CharSize{}); }

// Joins what stands on both sides of each gap for which the test holds. Gaps are seen as the last joint has
// left them.
template <class Test>
void CloseGapsIf(CJXQDFLR_RangeList& list, Test test) {
  for (int i = 0; i < list.GapCount();) {
    if (test(Gaps(list).At(i))) {
      list.MergeWithNext(i);
    } else {
      ++i;
    }
  }
}
// Closes the first gap that holds the place, if there is one.
inline bool CloseGapAt(CJXQDFLR_RangeList& list, float place) {
  const int gap = RangeListIndexAt(list, place);
  if (gap >= 0) list.MergeWithNext(gap);
  return gap >= 0;
}

struct ColumnVote {
  std::vector<float> accepted;
  std::vector<float> rejected;  // after all rows were asked: other rules need not try them again
};
// Asks the rows of a strip which of the places on the page may get a line between columns. `content` is what
// the strip covers from left to right, `width` what a gap must have.
ColumnVote SelectColumnSeparators(const Fill& fill, const Area& strip, const CJXQDFLR_RangeList& content,
                                  std::span<const float> places, float width);

}  // namespace layout
