#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Two tables, one below the other or side by side:
//
//   +------+------+
//   | 2021 |  112 |
//   +------+------+
//                      <- nothing crosses this band, and what is above and below is not alike
//   +------+------+
//   | 2022 |  120 |
//   +------+------+
//
// Returns whether `region.gap_bands` has any. Of a half-ruled table, bands must be wider.
bool FindGapBands(TableRegion& region);

// Splits the section at the first of them. False, and nothing changes, when that does not work out.
bool SplitAtGapBand(TableRegion& region);

}  // namespace layout
