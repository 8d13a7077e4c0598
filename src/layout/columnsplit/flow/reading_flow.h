#pragma once

#include "layout/basics/ranges.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Whether the page's text flows past these page objects, none of which belongs to it.
bool IsGapInReadingFlow(ColumnContext& context, const CJXQDFLR_IntRange& indices);

}  // namespace layout::ColumnSplit
