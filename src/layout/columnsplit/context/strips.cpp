/*
 * Answers questions about sorted ranges along an axis without changing them. Both functions take
 * the walking order from `forward`: IndicesOver searches in stored order and converts its result,
 * while HasUnmatchedGap steps through the gaps of two lists side by side.
 */
#include "layout/columnsplit/context/strips.h"

namespace layout::ColumnSplit {

CJXQDFLR_IntRange IndicesOver(const CJXQDFLR_RangeList& ranges, const CJXQDFLR_FloatRange& range,
                              Touching touching) {
  if (!range.IsValid()) return {0, 0};
  const std::span stored = ranges.Stored();
  auto first = std::ranges::partition_point(
      stored, [&](const CJXQDFLR_FloatRange& strip) { return strip.hi < range.lo; });
  auto last = std::partition_point(first, stored.end(),
                                   [&](const CJXQDFLR_FloatRange& strip) { return strip.lo <= range.hi; });
  // The searches let in strips that merely touch `range`; `touching` decides here whether those at
  // the two ends stay.
  if (first != last && !RangesOverlap(*first, range, touching)) ++first;
  if (first != last && !RangesOverlap(*(last - 1), range, touching)) --last;

  const int begin = static_cast<int>(first - stored.begin()), end = static_cast<int>(last - stored.begin());
  // Against the stored order the ends swap: of 5 strips, stored {1, 3} becomes {2, 4} in walking
  // order.
  return ranges.forward ? CJXQDFLR_IntRange{begin, end}
                        : CJXQDFLR_IntRange{ranges.Count() - end, ranges.Count() - begin};
}

bool HasUnmatchedGap(const CJXQDFLR_RangeList& ranges, const CJXQDFLR_RangeList& others, float least_gap,
                     float least_length, float tolerance) {
  const CJXQDFLR_FloatRange extent = others.Extent();
  int cursor = 0;  // counts the other gaps in the walking order of `ranges`
  const auto other_gap = [&] {
    return others.GapAt(ranges.forward == others.forward ? cursor : others.GapCount() - 1 - cursor);
  };
  for (const RangeGap& gap : Gaps(ranges)) {
    if (gap.Width() < least_gap ||
        (gap.before.Length() < least_length && gap.after.Length() < least_length) ||
        !RangesOverlap(gap.range, extent, Touching::Counts) ||
        !extent.Inflated(tolerance, tolerance).Contains(gap.range)) {
      continue;
    }
    // The cursor never goes back, since both lists are walked the same way. A match leaves it in
    // place, so that one wide gap can match several.
    for (;; ++cursor) {
      if (cursor >= others.GapCount()) return true;
      const CJXQDFLR_FloatRange other = other_gap();
      const bool lies_ahead = ranges.forward ? other.lo >= gap.range.hi : other.hi <= gap.range.lo;
      if (lies_ahead) return true;
      if (gap.range.Intersection(other).Length() > tolerance) break;
    }
  }
  return false;
}

}  // namespace layout::ColumnSplit
