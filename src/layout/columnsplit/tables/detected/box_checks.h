#pragma once

#include "layout/basics/geometry.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether the box, given in the region's reading frame, holds all that stands at its height: text
// that was cut off at one side would be a part of a larger table, or of something else.
bool IsBLTBRectAccepted(const ColumnContext& context, const CJXQDFLR_Rect& box);

}  // namespace layout::ColumnSplit
