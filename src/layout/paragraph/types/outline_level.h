#pragma once

#include "layout/paragraph/text_block_state.h"

namespace layout {

class CJXQDFLR_OutlineData;

// The bookmarks of the document, and the headings found on its pages; null when the caller keeps none.
CJXQDFLR_OutlineData* OutlineOf(const CJXQDFLR_TextBlockProcessorState& block);

// The level in the outline, from 1, of the heading that these lines are as a whole; 0 when they are none.
int GetRangeOutlineLevel(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines);

// Returns whether one text is the other but for a few characters. Texts of four characters or less are not.
bool IsTextNearlyEqual(std::u16string_view a, std::u16string_view b);

}  // namespace layout
