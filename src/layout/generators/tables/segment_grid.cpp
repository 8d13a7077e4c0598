#include "layout/generators/tables/segment_grid.h"

namespace layout {

void SegmentGrid::RemoveLine(Axis axis, int index) {
  if (axis == Axis::X) {
    const auto first = drawn_.begin() + static_cast<ptrdiff_t>(index) * columns_;
    drawn_.erase(first, first + columns_);
    --rows_;
    return;
  }
  for (int row = rows_ - 1; row >= 0; --row) {
    drawn_.erase(drawn_.begin() + static_cast<ptrdiff_t>(row) * columns_ + index);
  }
  --columns_;
}

}  // namespace layout
