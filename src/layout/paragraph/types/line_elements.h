#pragma once

#include "layout/elements/tree/structure_element.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// A new element of the block that holds these lines, which are used from then on. Text that turns out to run
// the other way is aligned at its start where it would have been aligned at its end.
CJXQDFLR_StructureElement& ElementFromLines(CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines,
                                            LineAlignment alignment = LineAlignment::kStart,
                                            StructureType type = StructureType::kParagraph);

}  // namespace layout
