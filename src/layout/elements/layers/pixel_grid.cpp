#include "layout/elements/layers/pixel_grid.h"

namespace layout {
namespace {

// `extent` and `size`, that of the whole grid, are in cells; the extent lies within the grid. So nothing is
// negative or too large, and a cast is the floor. Pages have thousands of characters about as wide as a cell:
// no processor can guess which way they are rounded, so all cases are worked out, and one is chosen.
std::optional<CJXQDFLR_IntRange> SnapToCells(CJXQDFLR_FloatRange extent, float size) {
  const int cells = base::CeilToInt(size);
  if (cells < 1 || cells == kNoIndex) return std::nullopt;

  // The boundary behind the last cell, which may be partial, is the grid's own edge.
  const float last = static_cast<float>(cells - 1);
  const auto snap = [&](float edge) {
    const int whole = static_cast<int>(edge);
    const float part = edge - static_cast<float>(whole);
    return whole + (edge < last ? part >= 0.5f : part > (size - last) * 0.5f);
  };
  const int begin = snap(extent.lo), end = snap(extent.hi);
  const int first = static_cast<int>(extent.lo), last_touched = static_cast<int>(extent.hi);
  const bool is_sliver = begin == end;
  const bool backwards =
      (end == cells) | ((end != 0) & (extent.hi - static_cast<float>(last_touched) < 0.5f));
  const CJXQDFLR_IntRange snapped{begin - (is_sliver & backwards), end + (is_sliver & !backwards)};
  const int only = std::min(first, cells - 1);
  const bool is_in_one = first == last_touched;
  return CJXQDFLR_IntRange{is_in_one ? only : snapped.begin, is_in_one ? only + 1 : snapped.end};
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
