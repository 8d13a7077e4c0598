#pragma once

// Years as titles of columns:
//
//              Group            Company
//           2018    2019     2018    2019

#include <optional>
#include <span>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Returns what the columns cover when the last of two or three lines holds nothing but years or dates. The
// gaps of the lines above make the columns, and are led around the dates. `size` is that of a character. Also
// known as AlignColumnsToDateHeader.
std::optional<CJXQDFLR_RangeList> BuildColumnsFromDateRow(std::span<const TableGridBand> rows, float size);

}  // namespace layout
