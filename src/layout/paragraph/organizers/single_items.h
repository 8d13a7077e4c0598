#pragma once

#include "layout/paragraph/text_block_state.h"
#include "layout/paragraph/types/record_table.h"

namespace layout {

// Both make headings or paragraphs of records that hold a single item, unless something shows that it is one:
// a bullet, or others on the page that count on. The first does so for those without a neighbour of their
// type; the second, when the others have been joined, for all.
void DemoteLoneEntries(CJXQDFLR_TextBlockProcessorState& block, RecordTable& records);
void DemoteSingleItemRecords(CJXQDFLR_TextBlockProcessorState& block, RecordTable& records);

}  // namespace layout
