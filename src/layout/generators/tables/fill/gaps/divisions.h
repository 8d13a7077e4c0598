#pragma once

// Do two lines of text divide their width alike? And two columns their height?
//
//   Name          Price     these do
//   Miller           12
//   sold out today          this one does not: it runs across the gap

#include "layout/basics/range_list.h"

namespace layout {

// Returns whether both are columns of two lines, or lines of two columns, and as wide as their ink. Nothing
// in `b` runs across a gap of `a`. It matters which of them is asked; ask both ways where neither is the
// measure.
bool IsDivisionCompatible(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);
inline bool DivideAlike(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  return IsDivisionCompatible(a, b) && IsDivisionCompatible(b, a);
}
// Returns whether each of them divides like the next.
bool NeighboursDivideAlike(std::span<const CJXQDFLR_RangeList> lists);

// Returns whether their pieces stand below each other: inside one another, or in line by less than
// `tolerance`. Gaps below it do not count.
bool AreRangeListsAligned(CJXQDFLR_RangeList a, CJXQDFLR_RangeList b, float tolerance);
// Returns whether `b` cuts across the gaps of `a`, and no piece beside them explains it.
bool AreRangeListsMisaligned(CJXQDFLR_RangeList a, CJXQDFLR_RangeList b, float tolerance);

// Returns whether one lies within the other as a whole, and has the same middle.
bool AreExtentsCentred(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b);

}  // namespace layout
