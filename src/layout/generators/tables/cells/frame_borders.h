#pragma once

// The borders of a box that has only one cell.

#include "layout/elements/tree/structure_attribute.h"
#include "layout/generators/tables/cells/ruling_looks.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

Borders MeasureFrameBorders(const TableRegion& region, ElementSpan rulings);

void WriteBorders(const Borders& borders, AttributeMap& attributes);

}  // namespace layout
