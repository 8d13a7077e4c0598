#pragma once

// Which lines of a block are looked at together, and which of the records found for them cover the block
// best.

#include <vector>

#include "layout/paragraph/text_block_state.h"
#include "layout/paragraph/types/record_table.h"

namespace layout {

// The lines from `first_line` on, each of a size that overlaps with that of the line above. Longer texts are
// looked at in pieces.
CJXQDFLR_IntRange FontGroupFrom(const CJXQDFLR_TextBlockProcessorState& block, int first_line);

// Ranges that cover all lines, in order. Records resist like conductors: few with high scores are best. A
// line without any record stands in a range that has none.
std::vector<CJXQDFLR_IntRange> ChooseBestSegmentation(const RecordTable& records);

}  // namespace layout
