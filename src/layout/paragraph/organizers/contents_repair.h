#pragma once

#include "layout/paragraph/text_block_state.h"
#include "layout/paragraph/types/record_table.h"

namespace layout {

// In a run of entries, what looks like an entry is one too: lines without a number, the line above the first
// entry, a title with a short last line.
void RepairContentsLines(CJXQDFLR_TextBlockProcessorState& block, RecordTable& records);

}  // namespace layout
