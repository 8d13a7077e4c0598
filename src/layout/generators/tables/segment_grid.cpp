/*
 * Packs the grid of crossings in place when lines leave it.
 */
#include "layout/generators/tables/segment_grid.h"

#include <algorithm>

namespace layout {

void SegmentGrid::KeepLines(Axis axis, const std::vector<bool>& keep) {
  size_t kept = 0;
  for (size_t i = 0; i < drawn_.size(); ++i) {
    // Writing never overtakes reading, and columns_ must keep its old count until the loop ends.
    if (keep[axis == Axis::X ? i / columns_ : i % columns_]) drawn_[kept++] = drawn_[i];
  }
  drawn_.resize(kept);
  (axis == Axis::X ? rows_ : columns_) = static_cast<int>(std::ranges::count(keep, true));
}

}  // namespace layout
