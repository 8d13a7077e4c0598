#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether rulings frame the whole section: then it is one table, with nothing beside it. `bitmap` is
// the region's picture or one of its size. Unless its edges tell already, the rulings of the region are
// extracted from it, and stay.
bool DetectFramedSection(TableRegion& region, const KeyBitmap& bitmap);

// Returns whether the grid that has been found reaches to the edges of the picture, or nearly so with nothing
// beyond.
bool CheckGridFillsBitmap(const TableRegion& region);

}  // namespace layout
