#pragma once

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// The shaded areas of the table, by their rows, without rows that are shaded from side to side and hold but
// one block of text. What the first call finds holds for all parts of the table.
FillBandMap CollectFillBands(Fill& fill, const Area& part);

}  // namespace layout
