#pragma once

#include "layout/elements/tree/structure_element.h"

namespace layout {

// Puts a new group in the place of `element`, which holds it together with what belongs to it: a table with
// its ground, text with its marks. The group takes over which cell they stand in. Null, and nothing is done,
// for an element without an owner.
CJXQDFLR_StructureElement* WrapWith(CJXQDFLR_StructureElement& element, const StructureList& belongings);

}  // namespace layout
