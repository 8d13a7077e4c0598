#pragma once

// Gaps of two projections compared: do the columns of one part go on in another?

#include "layout/basics/range_gaps.h"

namespace layout {

// The gaps that are wider than `size` even when the content beside them is taken to be at least that wide.
CJXQDFLR_RangeList ClearGaps(const CJXQDFLR_RangeList& content, float size);

// How many of the gaps share more than `size` with one of the others.
int CountShared(const CJXQDFLR_RangeList& gaps, const CJXQDFLR_RangeList& others, float size);

}  // namespace layout
