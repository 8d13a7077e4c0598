/*
 * Converts between page coordinates, where y grows upwards, and grid pixels, whose rows count down
 * from the top left corner. Everything that maps to pixels goes through GridCells, which works out
 * the counts of columns and rows once and then snaps boxes to them. Unusable grids and places
 * outside give nothing.
 */
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

GridCells::GridCells(const CJXQDFLR_PixelGrid& grid)
    : rect_(grid.rect),
      cell_(grid.cell),
      columns_(grid.rect.Width() / grid.cell),
      rows_(grid.rect.Height() / grid.cell),
      is_usable_(grid.IsUsable() && columns_.count > 0 && rows_.count > 0) {}

// In cells. Absurdly many are none.
GridCells::Lines::Lines(float size)
    : count(base::CeilToInt(size)), last(static_cast<float>(count - 1)), half_of_last((size - last) * 0.5f) {
  // A size of 2.5 cells gives a count of 3 and a last cell half as wide, so edges there round up
  // beyond 0.25. A count of 0 makes the grid unusable, and the other two values are then not used.
  if (count == kNoIndex) count = 0;
}

std::optional<PixelRect> ClipRectToGrid(const CJXQDFLR_PixelGrid& grid, const CJXQDFLR_Rect& rect) {
  return GridCells(grid).Under(rect);
}

std::optional<PixelPoint> PixelGridPointToPixel(const CJXQDFLR_PixelGrid& grid, CJXQDFLR_Point point) {
  // The point goes in as a box without size, which takes the one cell it lies in. On the right or
  // bottom edge that is the last cell.
  const std::optional<PixelRect> pixel = ClipRectToGrid(grid, {point.x, point.x, point.y, point.y});
  return pixel ? std::optional(PixelPoint{pixel->x, pixel->y}) : std::nullopt;
}

std::optional<CJXQDFLR_Point> PixelGridPixelToPoint(const CJXQDFLR_PixelGrid& grid, PixelPoint pixel) {
  // A partial last cell would end beyond the box, so its far corner is pulled back to the edge.
  const CJXQDFLR_Point point{std::min(grid.rect.left + grid.cell * pixel.x, grid.rect.right),
                             std::max(grid.rect.top - grid.cell * pixel.y, grid.rect.bottom)};
  return grid.IsUsable() && grid.rect.ContainsPoint(point) ? std::optional(point) : std::nullopt;
}

std::optional<CJXQDFLR_Rect> PixelRectToRect(const CJXQDFLR_PixelGrid& grid, const PixelRect& pixels) {
  const auto first = PixelGridPixelToPoint(grid, {pixels.x, pixels.y});
  // The ends are exclusive, so this is the far corner of the last pixel. With cells of 2 in a box
  // 5 wide, three columns end at 5, not 6.
  const auto second = PixelGridPixelToPoint(grid, {pixels.Columns().end, pixels.Rows().end});
  if (!first || !second) return std::nullopt;
  CJXQDFLR_Rect rect{first->x, first->x, first->y, first->y};
  rect.AddPoint(second->x, second->y);
  return rect;
}

}  // namespace layout
