#pragma once

// Is a gap wide enough to part columns, and does it go on through other lines?

#include <span>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Both say that there are no columns, as `IsSingleColumnCell` does of a cell.
//
// No gap runs through all of the lines that is clearly wider than a character. False also for lines that were
// not measured.
bool HasNoCommonClearGap(std::span<const TableGridBand> rows);

// Returns whether the gaps of `a` that are at least `width` wide do not go on in `b`, or there are none.
bool LacksSharedWideGaps(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float width);

// Where several gaps fall just short of a threshold, the threshold that lets them pass; else the same.
float RelaxGapThreshold(const CJXQDFLR_RangeList& list, float threshold);

}  // namespace layout
