#pragma once

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Sorts the shaded areas of the table by their rows, as `fill_bands`: without rows that are shaded from side
// to side and hold but one block of text.
void CollectFillBands(Fill& fill, const Area& table);

}  // namespace layout
