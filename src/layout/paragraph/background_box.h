#pragma once

#include "layout/paragraph/text_block_state.h"

namespace layout {

// The coloured box or the frame on which a block lies, or at least one group of its lines. Null when there is
// none.
CJXQDFLR_StructureElement* FindBackgroundElement(const CJXQDFLR_TextBlockProcessorState& block);

}  // namespace layout
