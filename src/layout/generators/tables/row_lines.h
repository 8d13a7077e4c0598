#pragma once

#include <vector>

#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"

namespace layout {

// What stands on a line of text, with the words of each column joined.
struct RowLine {
  CJXQDFLR_FloatRange extent;
  CJXQDFLR_RangeList columns;
  float font_size = 0;  // the largest
  CJXQDFLR_FloatRange digits;

  // Whether the last text has digits.
  bool EndsWithNumber() const { return !columns.IsEmpty() && digits.hi > columns.Back().lo; }
};

// Reads lines of text from the top. All elements must be text.
std::vector<RowLine> ReadRowLines(ElementList texts);

}  // namespace layout
