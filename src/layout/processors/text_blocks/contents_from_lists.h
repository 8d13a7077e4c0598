#pragma once

#include "layout/paragraph/text_block_state.h"

namespace layout {

// In a table of contents that began on an earlier page or with this block, a list of short items is a part of
// it too. Marks the page as one of contents.
void ConvertListToContents(const CJXQDFLR_TextBlockProcessorState& block);

}  // namespace layout
