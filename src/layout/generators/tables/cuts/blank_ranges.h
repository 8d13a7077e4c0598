#pragma once

#include "layout/generators/tables/cuts/split_gap.h"

namespace layout {

// Splits the section in the middle of a gap; text that reaches across one between columns is cut. False, and
// nothing changes, when something else lies across it. A region too small for cells is not split: then the
// answer is true, and `region.split_result` false.
bool SplitAtRange(TableRegion& region, const SplitGap& gap);

// Whether there is room for cells. `region.split_result` keeps the answer.
bool CheckRegionSizeForCells(TableRegion& region);

}  // namespace layout
