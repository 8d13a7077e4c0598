#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Fills as thick as a bar may be decoration between the rulings. If these are clean and still frame the
// region without them, the bars become areas, and what is left of `frame` goes back to the region's elements.
// Returns the other elements that make rulings: they have left both lists. Nothing, and nothing changes,
// when the bars are needed.
std::optional<ElementList> RetryWithoutThickBars(TableRegion& region, ElementList& frame);

}  // namespace layout
