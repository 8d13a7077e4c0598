#pragma once

// Paragraphs that a page has justified: all lines but the last reach the same edge, by blanks that differ
// from line to line.

#include <optional>
#include <span>
#include <vector>

#include "base/function_ref.h"
#include "editors/section/justified_column.h"
#include "editors/section/word_order.h"

namespace editors {

// A line from left to right, whose words know how far they stand from each other.
struct LineOnPage {
  std::vector<CJXQPVT_Word>* words;
  LineExtent extent;
  LineExtent room;  // the same, with what the line leaves free for a picture
  bool ends_paragraph;
};

// Looks whether the lines of a block, which reaches to `right`, are justified. If so, its paragraphs stay so
// when somebody types into them, and lines stay as they are for as long as they have the same words.
// `is_known` says that they are justified, even if too few lines tell; `find_column` asks the other texts
// about lines that end at a place, as FindJustifiedColumn does.
//
// Lines that run to the left are given mirrored: where they begin on the right counts as their start, and
// `right` is the left edge, all with the other sign.
void KeepJustified(
    std::span<const LineOnPage> lines, float right, bool is_known, bool runs_left,
    base::FunctionRef<std::optional<JustifiedColumn>(float end, float unstretched)> find_column,
    std::vector<CJXQPVT_SecProps>& paragraphs);

}  // namespace editors
