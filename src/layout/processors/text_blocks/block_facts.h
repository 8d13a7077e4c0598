#pragma once

// What the recognisers want to know of a text block as a whole.

#include "layout/framework/page_records.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// The lines of a section. Empty for one that holds other things, such as paragraphs that have been made
// before.
StructureList LinesOf(const CJXQDFLR_StructureElement& section);

// Finds out, before the first line is measured, where the block lies, in what, and how it is read.
void SetUpBlock(CJXQDFLR_TextBlockProcessorState& block);
// Must be called when all lines are complete but for what they tell about each other.
void MeasureBlock(CJXQDFLR_TextBlockProcessorState& block);

// Returns what the document remembers of a page; null when nothing is.
JXQDFLR_CrossPageRecord* RecordOfPage(const CJXQDFLR_RecognizeContext& context, int page_index);

}  // namespace layout
