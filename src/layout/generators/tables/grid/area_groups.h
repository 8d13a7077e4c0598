#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// The areas of a region, those that overlap or touch joined to one. A group is left out when most of it
// belongs to one before it. With `only_boxes` no other paths count than boxes and pairs of their sides.
std::vector<GridPlace> GroupAreaElements(const TableRegion& region, bool only_boxes);

}  // namespace layout
