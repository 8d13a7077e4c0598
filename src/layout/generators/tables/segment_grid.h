#pragma once

// Tells which stretches between the crossings of a table's lines are drawn. Cells are merged where a stretch
// is missing.

#include <cstdint>
#include <span>
#include <vector>

#include "layout/basics/geometry.h"

namespace layout {

// Crossings count from the top left corner: `row` is the index of a line along X, `column` of one along Y.
class SegmentGrid {
 public:
  SegmentGrid() = default;
  // Nothing is drawn yet.
  SegmentGrid(int rows, int columns)
      : rows_(rows), columns_(columns), drawn_(static_cast<size_t>(rows) * columns) {}

  int rows() const { return rows_; }
  int columns() const { return columns_; }
  bool IsEmpty() const { return drawn_.empty(); }

  // Returns whether a ruling leaves the crossing along `axis`: to the right, or downwards.
  bool IsDrawn(Axis axis, int row, int column) const { return At(row, column)[axis]; }
  void SetDrawn(Axis axis, int row, int column, bool drawn = true) { At(row, column)[axis] = drawn; }

  // One entry a crossing, row by row; see basics/grid_links.h.
  std::span<PerAxis<bool>> links() { return drawn_; }

  // Removes the lines along `axis` that are not to be kept, with their crossings. A stretch across such a
  // line keeps what was drawn up to it.
  void KeepLines(Axis axis, const std::vector<bool>& keep);

 private:
  const PerAxis<bool>& At(int row, int column) const { return drawn_[size_t(row) * columns_ + column]; }
  PerAxis<bool>& At(int row, int column) { return drawn_[size_t(row) * columns_ + column]; }

  int rows_ = 0, columns_ = 0;
  std::vector<PerAxis<bool>> drawn_;
};

}  // namespace layout
