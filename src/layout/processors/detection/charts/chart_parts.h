#pragma once

#include "layout/elements/element_access.h"

namespace layout {

// Returns how much there is to read: characters, and the parts recognised in graphics. Charts have little of
// it.
int CountContentUnits(const CJXQDFLR_ContentElement& element);

// Returns whether it is an arrow or the like, alone: a connector between the boxes of a flow chart.
bool IsConnectorText(const CJXQDFLR_ContentElement& element);

}  // namespace layout
