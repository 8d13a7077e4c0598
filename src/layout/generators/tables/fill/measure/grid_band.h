#pragma once

// One line of text in a table or in one of its cells, or one column: whoever makes bands decides. What is
// said here of a row holds for a column with the axes exchanged.

#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"

namespace layout {

struct TableGridBand {
  int key =
      0;  // its number: 1 for the band that is walked to last, such as the top row of rows in ascending y
  ElementList elements;
  float char_width = 0, char_height = 0;  // typical ones; 0 where nothing was measured
  CJXQDFLR_FloatRange extent;             // of the row, from bottom to top
  CJXQDFLR_RangeList cross_extents;       // of its content, from left to right
  CJXQDFLR_RangeList along_extents;       // of its content, from bottom to top
};

}  // namespace layout
