#pragma once

#include "layout/generators/tables/cuts/split_gap.h"

namespace layout {

// Splits the section in the middle of a gap; text that reaches across one between columns is cut. False, and
// nothing changes, when something else lies across it, and when the region has no room for cells.
bool SplitAtRange(TableRegion& region, const SplitGap& gap);

bool HasRoomForCells(const TableRegion& region);

}  // namespace layout
