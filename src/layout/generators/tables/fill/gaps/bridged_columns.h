#pragma once

// Gaps in the body of a table that are none between columns, because the header says so:
//
//              2019            2020
//          Jan      Jul    Jan      Jul
//
// Both join columns of the table. `top` and `body` are what the header and the rows below it cover, `box` is
// where the header lies; `size` is that of a character.

#include <span>

#include "layout/basics/geometry.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Joins them where no gap of the header stands over the gap of the body, and something is centred there. With
// a box that has no area, only places count.
void MergeColumnsAcrossUnconfirmedGaps(std::span<const TableGridBand> rows, const CJXQDFLR_Rect& box,
                                       const CJXQDFLR_RangeList& top, const CJXQDFLR_RangeList& body,
                                       CJXQDFLR_RangeList& columns, float size);
// Joins them under dates that run across the gap.
void MergeColumnsAcrossCoveredGaps(std::span<const TableGridBand> rows, const CJXQDFLR_Rect& box,
                                   const CJXQDFLR_RangeList& top, const CJXQDFLR_RangeList& body,
                                   CJXQDFLR_RangeList& columns, float size);

}  // namespace layout
