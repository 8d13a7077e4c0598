#pragma once

#include "layout/processors/detection/candidates.h"

namespace layout {

// The running head and the footer among the elements. The second look, at fewer elements, goes the same way.
ElementList SelectRunningHeads(ElementSpan elements, const CJXQDFLR_Rect& page);

}  // namespace layout
