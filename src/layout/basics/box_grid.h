#pragma once

#include <span>
#include <vector>

#include "layout/basics/geometry.h"

namespace layout {

// Finds the boxes that meet a box without trying them all. Results are the indices of the boxes in ascending
// order, so a loop over them decides just as a loop over all boxes would. Touching counts as meeting; an
// invalid box meets nothing.
class BoxGrid {
 public:
  explicit BoxGrid(std::span<const CJXQDFLR_Rect> boxes);
  // Makes an empty grid for about `expected_count` boxes in `area`. Boxes outside it are found too, only more
  // slowly.
  BoxGrid(const CJXQDFLR_Rect& area, size_t expected_count);

  // Returns its index.
  int Add(const CJXQDFLR_Rect& box);
  const CJXQDFLR_Rect& operator[](int index) const { return boxes_[index]; }
  int Count() const { return static_cast<int>(boxes_.size()); }

  std::vector<int> Meeting(const CJXQDFLR_Rect& box) const;

 private:
  PixelRect CellsUnder(const CJXQDFLR_Rect& box) const;
  size_t ChainAt(int column, int row, bool is_first_column, bool is_first_row) const {
    const size_t cell = static_cast<size_t>(row) * cell_count_.x + column;
    return 4 * cell + 2 * is_first_column + is_first_row;
  }

  CJXQDFLR_Rect area_;
  PerAxis<int> cell_count_;  // of columns (x) and of rows (y)
  std::vector<CJXQDFLR_Rect> boxes_;
  // The boxes of a cell are four chains of entries: those for which it is in the first column of their cells
  // are apart from others, and so for rows. A chain begins with its last entry; -1 ends it.
  struct Entry {
    int box, previous;
  };
  std::vector<Entry> entries_;
  std::vector<int> last_entries_;  // of the chains
  std::vector<int> large_boxes_;   // they would fill too many cells, and are tried for every question
};

}  // namespace layout
