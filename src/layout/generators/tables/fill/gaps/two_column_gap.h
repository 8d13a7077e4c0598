#pragma once

// The gap between the two columns of a tall cell, when nearly every line leaves it free:
//
//   1  Bolt, galvanised
//   2  Nut
//
// Both need lines whose columns are not obvious: where all of them leave a wide gap, others find it.

#include <optional>
#include <span>

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Decides from the lines alone. A header, which may be empty, only confirms a narrow gap.
std::optional<CJXQDFLR_FloatRange> FindColumnGapByLines(std::span<const TableGridBand> rows,
                                                        std::span<const TableGridBand> header);
// Decides from the header, while the lines agree.
std::optional<CJXQDFLR_FloatRange> FindColumnGapByHeader(std::span<const TableGridBand> rows,
                                                         std::span<const TableGridBand> header);

}  // namespace layout
