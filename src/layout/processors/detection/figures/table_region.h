#pragma once

// Whether text stands in columns, told by the boxes of its chains of characters alone.

#include <algorithm>
#include <optional>
#include <span>

namespace layout {

// In cells of a raster; all four edges are part of it.
struct CellBox {
  int x0, y0, x1, y1;

  int Width() const { return x1 - x0; }
  int Height() const { return y1 - y0; }
  bool Contains(const CellBox& other) const {
    return other.x0 >= x0 && other.y0 >= y0 && other.x1 <= x1 && other.y1 <= y1;
  }
  void Unite(const CellBox& other) {
    *this = {std::min(x0, other.x0), std::min(y0, other.y0), std::max(x1, other.x1), std::max(y1, other.y1)};
  }
};

// `columns` and `rows` are those of the raster.
bool IsTableRegion(std::span<const CellBox> chains, const CellBox& region, int columns, int rows);

// At the widest gap, if it is wide enough; the lower or left part comes first.
struct SplitRegion {
  CellBox first, second;
};
std::optional<SplitRegion> SplitRegionByRows(std::span<const CellBox> chains, const CellBox& region);
std::optional<SplitRegion> SplitRegionByColumns(std::span<const CellBox> chains, const CellBox& region);

}  // namespace layout
