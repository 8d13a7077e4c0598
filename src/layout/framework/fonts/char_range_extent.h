#pragma once

#include "layout/basics/geometry.h"

namespace layout {

// Where characters lie, in glyph units from the origin of their text object. Their box is spanned by the sums
// of the ends. Null without a character; `cross` is null for blanks.
struct CharRangeExtent {
  CJXQDFLR_Segment advance;  // in the writing direction
  CJXQDFLR_Segment cross;    // from top to bottom, or from left to right
};

}  // namespace layout
