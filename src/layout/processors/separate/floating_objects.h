#pragma once

// Charts, formulas and notes that a detection step has named. While the text around them is recognised they
// are single elements within it; before and after they are elements of the tree.

#include "layout/elements/tree/structure_element.h"

namespace layout {

// Folds each such object into the text block that it stands beside, if there is just one.
void InlineFloatingObjects(CJXQDFLR_StructureElement& root);
// On a page without any text block, formulas make up one themselves.
void GroupRootFormulas(CJXQDFLR_StructureElement& root);
// Gives each object that is still in a block a place of its own beside it.
void RestoreDetectedObjects(CJXQDFLR_StructureElement& element);

}  // namespace layout
