#pragma once

#include "layout/paragraph/text_block_state.h"

namespace layout {

// Finds the places where the lines of a block start, and tells each line the number of its own:
// `indent_level`.
void ClusterLineStarts(CJXQDFLR_TextBlockProcessorState& block);

}  // namespace layout
