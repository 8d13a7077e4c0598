#pragma once

// The shaded areas of a region, as boxes. Areas that touch are one.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// Returns the paths and images that AddShadedEdges has looked at; none where it had no need to.
std::span<const PixelRect> GetPathBoxes(const Fill& fill);
// Returns the boxes of coloured fills, but for white ones.
const FillBoxes& GetFillBoxes(const Fill& fill);

// The boxes of paths and images that were painted as areas; none when there are others among the elements.
FillBoxes MergeFillBoxes(const CJXQDFLR_BorderInfoData& lines, ElementSpan elements);
// The same for all of the region, but only where parts that touch fill their common box; from top to bottom.
// With `only_boxes`, paths must be rectangles.
FillBoxes MergeFillElementRects(const TableRegion& region, bool only_boxes);

void SortBoxesByTop(FillBoxes& boxes);

// Returns whether one of the boxes contains `box` and spans at least these shares of the table's width, or of
// its height.
bool IsInsideLargeBox(std::span<const PixelRect> boxes, const PixelRect& table, const PixelRect& box,
                      float width_share, float height_share);
// Returns whether it lies within shading that is the ground of several cells.
bool IsInsideLargeFill(const Fill& fill, const PixelRect& box);

}  // namespace layout
