#pragma once

// Second chances for a region whose rulings do not frame it.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Cells of colour, with rulings along two opposite edges only.
bool IsOpenFramedFillTable(const TableRegion& region);

// Seen by the section's own, coarser picture, what is drawn makes four straight and unbroken edges.
bool HasCompleteFrame(const TableRegion& region);

// The four edges lack but a few pixels, which are ruled then. Not where a ruling crosses the whole inside.
bool CloseFrameGaps(TableRegion& region);

}  // namespace layout
