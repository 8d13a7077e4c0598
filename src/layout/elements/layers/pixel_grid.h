#pragma once

// Ties an analysis bitmap to the page: square cells over a box, counted from its top left corner. The last
// column and the last row may be partial. Nothing comes of a grid whose box has no area or whose cell is not
// positive.

#include <optional>

#include "layout/basics/geometry.h"

namespace layout {

struct CJXQDFLR_PixelGrid {
  CJXQDFLR_Rect rect;
  float cell = 0;  // page units per pixel

  bool IsUsable() const { return rect.HasArea() && cell > 0; }
  int Columns() const { return base::CeilToInt(rect.Width() / cell); }
  int Rows() const { return base::CeilToInt(rect.Height() / cell); }
};

// Edges snap to the nearest pixel boundary, and even a sliver gets a pixel. Nothing when it misses the grid.
std::optional<PixelRect> ClipRectToGrid(const CJXQDFLR_PixelGrid& grid, const CJXQDFLR_Rect& rect);
std::optional<PixelPoint> PixelGridPointToPixel(const CJXQDFLR_PixelGrid& grid, CJXQDFLR_Point point);
// The pixel's top left corner.
std::optional<CJXQDFLR_Point> PixelGridPixelToPoint(const CJXQDFLR_PixelGrid& grid, PixelPoint pixel);
std::optional<CJXQDFLR_Rect> PixelRectToRect(const CJXQDFLR_PixelGrid& grid, const PixelRect& pixels);

}  // namespace layout
