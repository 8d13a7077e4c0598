#pragma once

#include "base/wide_string.h"
#include "layout/basics/ranges.h"

namespace layout::ColumnSplit {

// A piece of a line with a label, such as an option "A. 12", or a piece that may be a title.
struct TextSegment {
  CJXQDFLR_FloatRange extent;  // along the line
  CJXQDFLR_IntRange index_range;
  CJXQ_WideString text;        // the label alone, if there is one
  bool has_delimiter = false;  // behind the label

  // ---- For titles

  enum class Placement : uint8_t { kUnknown, kAtStart, kInside, kAtEnd };  // in the region
  Placement placement = Placement::kUnknown;
  float font_size_lead = 0;  // by how much the line is larger than both of its neighbours
};

}  // namespace layout::ColumnSplit
