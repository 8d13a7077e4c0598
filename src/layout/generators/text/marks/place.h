#pragma once

#include "layout/basics/edition.h"
#include "layout/basics/range_list.h"
#include "layout/generators/text/marks/mark.h"

namespace layout {

// A mark, and the lines around it, as turned by the frame of the lines: the one above is above. Boxes of
// lines are those of their text; null where there is no such line.
struct Place {
  CJXQDFLR_Rect mark;
  CJXQDFLR_Rect line, above, below;
  CJXQDFLR_Rect full_above, full_below;      // with all that these lines hold
  const CJXQDFLR_RangeList& reading_ranges;  // of the line
  bool is_beside_initial = false;            // the line is a large initial
  Edition edition;
};

}  // namespace layout
