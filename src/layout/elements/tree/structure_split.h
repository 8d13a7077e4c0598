#pragma once

// Cutting a finished block in two, and setting right the direction of what remains.

#include "layout/elements/fwd.h"

namespace layout {

// The number of its children if they flow and it stands in its owner's list; 1 for lines and all else.
int GetSplitPartCount(const CJXQDFLR_StructureElement& element);

// Moves the children from `index` on into a new element of the same type, attributes and owner, which the
// caller puts into the owner's list. Null when either half would be empty.
CJXQDFLR_StructureElement* SplitStructureElementAt(CJXQDFLR_StructureElement& element, int index);

// Turns an upright block from left-to-right to right-to-left, or back, when most of its children run another
// way than it does. True when it did.
bool ReconcileInlineDirection(CJXQDFLR_StructureElement& element);

// Makes the leading children ordinary ones again, which decorate nothing.
void ResetDecorationAttrs(CJXQDFLR_StructureElement& element);

}  // namespace layout
