#include "layout/generators/backgrounds/layer_geometry.h"

#include <algorithm>
#include <cmath>

namespace layout {

std::optional<CJXQDFLR_PixelGrid> MakeThumbnailGrid(const CJXQDFLR_Rect& box, float cell) {
  constexpr double kFewestCells = 200, kMostCells = 1000;
  constexpr float kCellsAlongLongSide = 35;
  if (!box.HasArea()) return std::nullopt;
  if (cell > kEpsilon) {
    for (const double finer : {1.0, 2.0}) {
      const double cells = std::trunc(finer * box.Width() / cell) * std::trunc(finer * box.Height() / cell);
      if (kFewestCells <= cells && cells <= kMostCells) {
        return CJXQDFLR_PixelGrid{box, cell / static_cast<float>(finer)};
      }
    }
  }
  return CJXQDFLR_PixelGrid{box, std::max(box.LongSide() / kCellsAlongLongSide, 1.0f)};
}

}  // namespace layout
