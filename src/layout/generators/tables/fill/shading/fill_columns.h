#pragma once

// Columns that are drawn by shaded cells, in a table that is ruled from side to side.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// The columns of pixels, each with the rows that are shaded in it; none when the table is no such one. With
// `band`, the rows of a shaded header, the columns begin there.
FillBandMap FindFillColumns(const Fill& fill, std::optional<CJXQDFLR_IntRange> band = std::nullopt);

}  // namespace layout
