#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// All arrowheads of the region sit on thin rules, and hardly any other rule runs through it: a drawing.
bool DetectArrowDiagram(const TableRegion& region);

}  // namespace layout
