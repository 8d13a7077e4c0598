#pragma once

// Where does a gap lie in a row, and what does it cut?

#include <algorithm>
#include <cmath>
#include <span>

#include "layout/basics/range_list.h"

namespace layout {

// Returns whether the only place lies in a narrow gap close to one end of the row, such as behind a number.
// Also where it lies in no gap at all.
bool IsGapNearListEnd(const CJXQDFLR_RangeList& row, std::span<const float> places, float size);

// Returns whether the middle of the row is that of the other. True for an empty row.
bool IsExtentCentredInExtent(const CJXQDFLR_RangeList& row, const CJXQDFLR_RangeList& other);

// Returns whether some cells of a row stand in its middle, take up much of it, or begin or end it. The row is
// number `index` of `count`. With `half_is_wide`, a run over half of the row counts too.
bool IsIndexRangeCentredOrWide(const CJXQDFLR_IntRangeSet& row, const CJXQDFLR_IntRangeSet& cells, int index,
                               int count, bool half_is_wide);
// Returns whether a line over `span` on the page may pass through these columns, which lie between `borders`:
// they are many of them, or make up most of the row.
bool IsSparseIndexPattern(std::span<const int> columns, std::span<const int> borders,
                          const CJXQDFLR_FloatRange& span, float size);

// Returns whether all but one piece of the row lie over gaps of the other: a title that spans several
// columns.
bool DoGapsCutRanges(CJXQDFLR_RangeList row, CJXQDFLR_RangeList other, float tolerance);
// Returns whether a gap of the row has its middle in one of the other. `wide_only` sets how wide both must
// be.
bool AnyGapMidpointCovered(const CJXQDFLR_RangeList& row, const CJXQDFLR_RangeList& other, float size,
                           bool wide_only);

// Returns whether one of the places is closer than half of the width.
template <class Places>
bool AnyValueWithinHalfWidth(const Places& places, float width, float place) {
  return std::ranges::any_of(places, [&](float other) { return std::fabs(other - place) < 0.5f * width; });
}
// Returns whether the characters are so much taller than wide that they need wider gaps between columns.
constexpr bool ExceedsRatio135(float height, float width) { return height / width > 1.35f; }

}  // namespace layout
