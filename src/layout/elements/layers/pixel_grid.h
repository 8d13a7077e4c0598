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

// Which pixels boxes take. Edges snap to the nearest pixel boundary, and even a sliver gets a pixel.
class GridCells {
 public:
  explicit GridCells(const CJXQDFLR_PixelGrid& grid);

  // Returns nothing for a box that misses the grid.
  std::optional<PixelRect> Under(const CJXQDFLR_Rect& rect) const {
    const CJXQDFLR_Rect inside = rect.Intersection(rect_);
    if (!is_usable_ || inside.IsInvalid()) return std::nullopt;
    const float left = rect_.left, top = rect_.top;
    return PixelRect::FromRanges(Axis::X,
                                 columns_.Snap({(inside.left - left) / cell_, (inside.right - left) / cell_}),
                                 rows_.Snap({(top - inside.top) / cell_, (top - inside.bottom) / cell_}));
  }

 private:
  // The columns, or the rows. The last one may be partial.
  struct Lines {
    explicit Lines(float size);

    // `extent` is in cells too, and lies within the grid. So nothing is negative or too large, and a cast is
    // the floor. Pages have thousands of characters about as wide as a cell: no processor can guess which way
    // they are rounded, so all cases are worked out, and one is chosen.
    CJXQDFLR_IntRange Snap(CJXQDFLR_FloatRange extent) const {
      const int first = static_cast<int>(extent.lo), last_touched = static_cast<int>(extent.hi);
      const float behind_first = extent.lo - static_cast<float>(first);
      const float behind_last = extent.hi - static_cast<float>(last_touched);
      // The boundary behind the last cell is the grid's own edge.
      const int begin = first + (extent.lo < last ? behind_first >= 0.5f : behind_first > half_of_last);
      const int end = last_touched + (extent.hi < last ? behind_last >= 0.5f : behind_last > half_of_last);
      const bool is_sliver = begin == end;
      const bool backwards = (end == count) | ((end != 0) & (behind_last < 0.5f));
      const CJXQDFLR_IntRange snapped{begin - (is_sliver & backwards), end + (is_sliver & !backwards)};
      const int only = std::min(first, count - 1);
      const bool is_in_one = first == last_touched;
      return CJXQDFLR_IntRange{is_in_one ? only : snapped.begin, is_in_one ? only + 1 : snapped.end};
    }

    int count;
    float last, half_of_last;
  };

  const CJXQDFLR_Rect rect_;
  const float cell_;
  const Lines columns_, rows_;
  const bool is_usable_;
};

// The same for a single box.
std::optional<PixelRect> ClipRectToGrid(const CJXQDFLR_PixelGrid& grid, const CJXQDFLR_Rect& rect);
std::optional<PixelPoint> PixelGridPointToPixel(const CJXQDFLR_PixelGrid& grid, CJXQDFLR_Point point);
// The pixel's top left corner.
std::optional<CJXQDFLR_Point> PixelGridPixelToPoint(const CJXQDFLR_PixelGrid& grid, PixelPoint pixel);
std::optional<CJXQDFLR_Rect> PixelRectToRect(const CJXQDFLR_PixelGrid& grid, const PixelRect& pixels);

}  // namespace layout
