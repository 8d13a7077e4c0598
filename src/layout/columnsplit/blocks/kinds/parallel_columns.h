#pragma once

#include "layout/basics/ranges.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether the text of the lines over `band` stands in columns of one width, and goes on from the foot
// of each at the head of the next. With a valid `span` only the columns there are looked at.
bool DoColumnsConnect(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                      const CJXQDFLR_FloatRange& span);

}  // namespace layout::ColumnSplit
