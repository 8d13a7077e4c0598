#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Whether a curve is plotted over the lines of a region, or bars rise from one base in it.
bool ShowsPlottedData(const TableRegion& region);

}  // namespace layout
