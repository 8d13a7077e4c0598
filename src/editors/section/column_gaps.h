#pragma once

// Lines that hold two texts: a label and its value, a date and what happens then, goods and their price.

#include <span>
#include <vector>

#include "base/function_ref.h"
#include "editors/section/text_converter.h"
#include "editors/section/word_order.h"

namespace editors {

// The blank of a line that parts it from an amount far to the right, or from the next column. Of several
// blanks it is the last.
struct WideGap {
  CJXQPVT_Word* blank = nullptr;  // null: none
  LineExtent behind = {};         // the text there, up to the next gap
  // What is there keeps its beginning while the line changes, rather than its end.
  bool is_before_column = false;
  bool is_before_lone_text = false;  // it is in no column, and may move aside a little
};

// What else the page has, in the axes of the lines.
struct AroundLines {
  std::vector<CJXQ_FloatRect> texts;       // other ones
  std::vector<CJXQ_FloatRect> tick_boxes;  // drawn in the lines
};

// Returns those of each line, from left to right. `find_around` is called only when a line may have a gap:
// most texts are cells and paragraphs without any.
std::vector<std::vector<WideGap>> FindWideGaps(std::span<std::vector<CJXQPVT_Word>* const> lines,
                                               base::FunctionRef<AroundLines()> find_around);

// Rows may begin with a number, a time or a box to tick, before texts that stand below each other. The blanks
// there are marked as behind a number: if such a row needs another line, that begins where its text does.
void MarkTextBehindNumbers(std::span<std::vector<CJXQPVT_Word>* const> rows);

}  // namespace editors
