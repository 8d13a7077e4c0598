#pragma once

// Between which lines of text does the header of a borderless table end? All answer with a gap on the page,
// which is null when there is none. Projections go from the bottom up.

#include "layout/generators/tables/fill/area.h"

namespace layout {

// Finds the gap above the first line that begins at the left edge, when the one above it is indented and its
// text stands over gaps.
CJXQDFLR_FloatRange FindIndentedBandGap(const TextRows& lines);

// Decides from the lines of the first column, those of all others, and both together. `size` is the height of
// text.
CJXQDFLR_FloatRange FindRowGapBelowUpperContent(const CJXQDFLR_RangeList& all,
                                                const CJXQDFLR_RangeList& first,
                                                const CJXQDFLR_RangeList& others, float size);
// One of the three upper gaps of the first column that is wider than usual, if the others leave it too.
CJXQDFLR_FloatRange FindWideUpperGap(const CJXQDFLR_RangeList& all, const CJXQDFLR_RangeList& first,
                                     float size);
// The wide gap near `range`.
CJXQDFLR_FloatRange FindWideGapNear(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range,
                                    float size);

}  // namespace layout
