#pragma once

// Second chances for a region whose rulings do not frame it.

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether coloured cells have rulings along two opposite edges only.
bool IsOpenFramedFillTable(const TableRegion& region);

// Returns whether the section's own, coarser picture shows four straight and unbroken edges.
bool HasCompleteFrame(const TableRegion& region);

// Returns whether all four edges are ruled but for single pixels, such as where the frames of two cells come
// together.
bool HasEdgesOfFramedCells(const TableRegion& region);

// Returns whether several boxes or tables with lines both ways stand apart from each other in the frame, and
// none of their lines touches it.
bool IsFrameAroundBoxes(const TableRegion& region);

// Returns whether many things are drawn along all four sides, and nothing else: a border of ornaments around
// text.
bool HasOnlyOrnamentsAround(const TableRegion& region);

// Closes a frame that lacks only a few pixels. Returns false when there is none, or when a ruling crosses the
// whole inside.
bool CloseFrameGaps(TableRegion& region);

}  // namespace layout
