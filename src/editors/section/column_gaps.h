#pragma once

// Lines that hold two texts: a label and its value, a date and what happens then, goods and their price.

#include <span>
#include <vector>

#include "editors/section/text_converter.h"
#include "editors/section/word_order.h"

namespace editors {

// The blank of a line that parts it from an amount far to the right, or from the next column.
struct WideGap {
  CJXQPVT_Word* blank = nullptr;  // null: none
  LineExtent behind = {};         // the text there
  // What is there keeps its beginning while the line changes, rather than its end.
  bool is_before_column = false;
};

// Returns one for each line. The boxes are those of other texts on the page, in the axes of the lines.
std::vector<WideGap> FindWideGaps(std::span<std::vector<CJXQPVT_Word>* const> lines,
                                  std::span<const CJXQ_FloatRect> texts_around);

}  // namespace editors
