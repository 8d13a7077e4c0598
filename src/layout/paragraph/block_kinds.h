#pragma once

// What a whole block of lines looks like, before anybody asks which of them belong together.

#include <optional>

#include "layout/paragraph/text_block_state.h"

namespace layout {

// The columns of a list whose lines mostly end with a page number, the numbers last. Nothing unless that
// column holds numbers and leaders only.
std::optional<CJXQDFLR_RangeList> DetectLeaderColumns(const CJXQDFLR_TextBlockProcessorState& block);

// Returns whether it is a narrow column of labels beside a figure, indented as in a tree.
bool DetectLabelColumn(const CJXQDFLR_TextBlockProcessorState& block);

// Returns whether it is a listing between two rules whose lines are numbered "1:", "2:", or one in a table
// titled "Algorithm".
bool DetectAlgorithmListing(const CJXQDFLR_TextBlockProcessorState& block);

// Returns whether the section before the block is nothing but the title of a table of contents.
bool DetectContentsHeading(const CJXQDFLR_TextBlockProcessorState& block);

}  // namespace layout
