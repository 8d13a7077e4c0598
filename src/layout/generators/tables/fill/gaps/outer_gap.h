#pragma once

#include <optional>
#include <span>

#include "layout/basics/range_queries.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// A further gap before the known columns, or after them: at least `width` wide in all of the content, or half
// of that where most lines are blank around it. Both lists must have a gap.
std::optional<CJXQDFLR_FloatRange> FindOuterSeparatorGap(std::span<const TableGridBand> rows,
                                                         const CJXQDFLR_RangeList& content,
                                                         const CJXQDFLR_RangeList& columns, Beside side,
                                                         float width);

}  // namespace layout
