#pragma once

#include "layout/elements/element_access.h"

namespace layout {

// When the page was one group, what has been detected stands directly under the page, in reading order.
void DissolveSingleDiv(CJXQDFLR_StructureElement& root);
// Puts lists of references between what is above and what is below them.
void PlaceBibliography(CJXQDFLR_StructureElement& root);

}  // namespace layout
