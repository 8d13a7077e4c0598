#pragma once

#include "layout/generators/tables/cells/border_location.h"

namespace layout {

// Makes a table of a region whose lines and segments are known: the recipe gets a layer for each cell, for
// the rulings, and for what lies behind and around the cells. False when it is no table after all; the
// caller then refuses the section, which undoes what has been cut.
bool BuildGridCells(TableRegion& region, CellLocator locate_cells = LocateCellBorders);

}  // namespace layout
