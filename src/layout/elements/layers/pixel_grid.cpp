#include "layout/elements/layers/pixel_grid.h"

namespace layout {
namespace {

// `extent` and `size`, that of the whole grid, are in cells.
std::optional<CJXQDFLR_IntRange> SnapToCells(CJXQDFLR_FloatRange extent, float size) {
  const int cells = base::CeilToInt(size);
  if (cells < 1 || cells == kNoIndex) return std::nullopt;
  const int first = base::FloorToInt(extent.lo);
  if (first == base::FloorToInt(extent.hi)) return CJXQDFLR_IntRange::At(std::min(first, cells - 1));

  // The boundary behind the last cell, which may be partial, is the grid's own edge.
  const float last = static_cast<float>(cells - 1);
  const auto snap = [&](float edge) {
    if (edge < last) return base::RoundToInt(edge);
    return edge - std::floor(edge) > (size - last) * 0.5f ? base::CeilToInt(edge) : base::FloorToInt(edge);
  };
  CJXQDFLR_IntRange snapped{snap(extent.lo), snap(extent.hi)};
  if (snapped.begin == snapped.end) {
    const bool backwards =
        snapped.end == cells || (snapped.end != 0 && extent.hi - std::floor(extent.hi) < 0.5f);
    backwards ? --snapped.begin : ++snapped.end;
  }
  return snapped;
}

}  // namespace

std::optional<PixelRect> ClipRectToGrid(const CJXQDFLR_PixelGrid& grid, const CJXQDFLR_Rect& rect) {
  const CJXQDFLR_Rect inside = rect.Intersection(grid.rect);
  if (!grid.IsUsable() || inside.IsEmpty()) return std::nullopt;
  const float left = grid.rect.left, top = grid.rect.top, cell = grid.cell;
  const auto columns =
      SnapToCells({(inside.left - left) / cell, (inside.right - left) / cell}, grid.rect.Width() / cell);
  const auto rows =
      SnapToCells({(top - inside.top) / cell, (top - inside.bottom) / cell}, grid.rect.Height() / cell);
  if (!columns || !rows) return std::nullopt;
  return PixelRect::FromRanges(Axis::X, *columns, *rows);
}

std::optional<PixelPoint> PixelGridPointToPixel(const CJXQDFLR_PixelGrid& grid, CJXQDFLR_Point point) {
  const std::optional<PixelRect> pixel = ClipRectToGrid(grid, {point.x, point.x, point.y, point.y});
  return pixel ? std::optional(PixelPoint{pixel->x, pixel->y}) : std::nullopt;
}

std::optional<CJXQDFLR_Point> PixelGridPixelToPoint(const CJXQDFLR_PixelGrid& grid, PixelPoint pixel) {
  const CJXQDFLR_Point point{std::min(grid.rect.left + grid.cell * pixel.x, grid.rect.right),
                             std::max(grid.rect.top - grid.cell * pixel.y, grid.rect.bottom)};
  return grid.IsUsable() && grid.rect.ContainsPoint(point) ? std::optional(point) : std::nullopt;
}

std::optional<CJXQDFLR_Rect> PixelRectToRect(const CJXQDFLR_PixelGrid& grid, const PixelRect& pixels) {
  const auto first = PixelGridPixelToPoint(grid, {pixels.x, pixels.y});
  const auto second = PixelGridPixelToPoint(grid, {pixels.Columns().end, pixels.Rows().end});
  if (!first || !second) return std::nullopt;
  CJXQDFLR_Rect rect{first->x, first->x, first->y, first->y};
  rect.AddPoint(second->x, second->y);
  return rect;
}

}  // namespace layout
