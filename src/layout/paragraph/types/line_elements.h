#pragma once

#include "layout/elements/tree/structure_element.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// A new element of the block that holds these lines, which are used from then on. Text that turns out to run
// the other way is aligned at its start where it would have been aligned at its end.
CJXQDFLR_StructureElement& ElementFromLines(CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines,
                                            LineAlignment alignment = LineAlignment::kStart,
                                            StructureType type = StructureType::kParagraph);

// The same for what has no alignment of its own, such as an item or a heading. Text that turns out to run the
// other way then counts as aligned at its end.
CJXQDFLR_StructureElement& PlainElementFromLines(CJXQDFLR_TextBlockProcessorState& block,
                                                 CJXQDFLR_IntRange lines, StructureType type);
// An element of such elements: a list of items.
CJXQDFLR_StructureElement& PlainGroup(CJXQDFLR_TextBlockProcessorState& block, StructureList children,
                                      StructureType type);

// Moves the children of all further elements into the first one; null when there is none.
CJXQDFLR_StructureElement* UniteElements(const StructureList& elements);

}  // namespace layout
