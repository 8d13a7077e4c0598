#pragma once

#include "layout/basics/range_gaps.h"

namespace layout {

// The gaps that are wider than `size` even when the content beside them is taken to be at least that wide.
CJXQDFLR_RangeList ClearGaps(const CJXQDFLR_RangeList& content, float size);

}  // namespace layout
