/*
 * Pairs the overlapping gaps of two range lists in one sweep from left to right, which is why
 * lists stored backwards are turned round first.
 */
#include "layout/generators/tables/fill/gap_pairs.h"

namespace layout {
namespace {

std::vector<RangeGap> GapsFromLeft(const CJXQDFLR_RangeList& list) {
  std::vector<RangeGap> gaps;
  for (const RangeGap& gap : Gaps(list)) gaps.push_back(gap);
  if (!list.forward) std::ranges::reverse(gaps);
  return gaps;
}

}  // namespace

GapPairs::GapPairs(const CJXQDFLR_RangeList& header, const CJXQDFLR_RangeList& body) {
  const std::vector<RangeGap> below = GapsFromLeft(body);
  size_t first = 0;
  for (const RangeGap& above : GapsFromLeft(header)) {
    while (first < below.size() && below[first].range.hi <= above.range.lo) ++first;
    // `first` stays put here, since a wide gap below may also meet the next gap above.
    for (size_t i = first; i < below.size() && below[i].range.lo < above.range.hi; ++i)
      pairs_.push_back({above, below[i], above.range.Intersection(below[i].range)});
  }
}

}  // namespace layout
