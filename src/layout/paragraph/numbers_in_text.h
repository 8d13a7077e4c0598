#pragma once

#include "layout/paragraph/text_block_state.h"

namespace layout {

// Takes their labels from lines whose number goes on with the text that fills the line above, as in "it was
// opened on / 12. August": no other line of the block counts on from it, or to it.
void UnlabelNumbersInText(CJXQDFLR_TextBlockProcessorState& block);

// Labels lines that hold only their number, such as the empty ones of a program, where they stand between two
// items of a list, and their number between those of these.
void LabelLoneNumbersInLists(CJXQDFLR_TextBlockProcessorState& block);

}  // namespace layout
