#pragma once

// Which range of a projection, or which gap, holds a given one? Unlike the Find operations of the list, which
// count as it is stored, these return what At and GapAt take: an index in walking order, or -1.

#include "layout/basics/range_list.h"

namespace layout {

template <class Range>
int IndexOfRangeHolding(const BasicRangeList<Range>& list, const Range& range) {
  return list.FlipIndex(list.FindContainingRange(range));
}

template <class Range>
int IndexOfGapHolding(const BasicRangeList<Range>& list, const Range& range) {
  return list.FlipGapIndex(list.FindContainingGap(range));
}

}  // namespace layout
