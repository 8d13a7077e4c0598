#pragma once

// How two extents on one axis lie to each other.

#include <vector>

#include "layout/basics/ranges.h"

namespace layout {

// The modes are known by their numbers too. Any other number means Counts, StartsOrEnds or Lower.

// Whether ranges that only share an end overlap.
enum class Touching : uint8_t { Counts = 48, DoesNotCount = 49 };
// What of two ranges must be in line.
enum class Align : uint8_t { Starts = 16, Ends, Centres, StartsOrEnds, StartsAndEnds, Any };
// At which end an outer range must reach beyond an inner one.
enum class Margin : uint8_t { Lower = 32, Upper, Both, Either };

constexpr bool RangesTouch(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return a.hi == b.lo || a.lo == b.hi;
}

// A point strictly inside the other range overlaps it either way.
constexpr bool RangesOverlap(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b,
                             Touching touching = Touching::Counts) {
  const CJXQDFLR_FloatRange common = a.Intersection(b);
  return common.HasLength() ||
         (common.IsValid() && (touching != Touching::DoesNotCount || !RangesTouch(a, b)));
}

constexpr bool RangesApart(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return !a.Intersects(b) && !RangesTouch(a, b);
}

// Returns what lies between two ranges; inverted when they overlap.
constexpr CJXQDFLR_FloatRange FloatRangeGapBetween(const CJXQDFLR_FloatRange& a,
                                                   const CJXQDFLR_FloatRange& b) {
  return {std::min(a.hi, b.hi), std::max(a.lo, b.lo)};
}

// Returns whether they are in line by less than `tolerance`.
bool RangesWithinDistance(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float tolerance,
                          Align align);

// Returns whether `outer` reaches at least `width` beyond `inner`.
bool GapAtLeast(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer, float width,
                Margin margin);
// Returns whether it does so by a width within `widths`.
bool GapWithinRange(const CJXQDFLR_FloatRange& inner, const CJXQDFLR_FloatRange& outer,
                    const CJXQDFLR_FloatRange& widths, Margin margin);

// Returns whether two gaps, or two columns, stand for the same thing: they share more than `ratio` of their
// union, or one nearly covers the other and they are in line at one end. `size` is that of the text.
bool RangesMergeableWithGap(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b, float size,
                            float ratio);

// Sorts by the high end, the greatest first, then by the low end likewise.
void SortRangesWithComparator(std::vector<CJXQDFLR_FloatRange>& ranges);

}  // namespace layout
