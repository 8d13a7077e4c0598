#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether it is a drawing: all arrowheads of the region sit on thin rules, and hardly any other rule
// runs through it.
bool DetectArrowDiagram(const TableRegion& region);

}  // namespace layout
