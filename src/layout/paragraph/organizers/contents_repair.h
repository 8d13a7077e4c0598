#pragma once

#include "layout/paragraph/text_block_state.h"
#include "layout/paragraph/types/record_table.h"

namespace layout {

// In a run of entries, what looks like an entry is one too: lines without a number, the line above the first
// entry, a title with a short last line.
void RepairContentsLines(CJXQDFLR_TextBlockProcessorState& block, RecordTable& records);

// Both make paragraphs of records that hold a single item: of those without a neighbour of their type; and,
// when the others have been joined, of all.
void DemoteLoneEntries(CJXQDFLR_TextBlockProcessorState& block, RecordTable& records);
void DemoteSingleItemRecords(CJXQDFLR_TextBlockProcessorState& block, RecordTable& records);

}  // namespace layout
