#pragma once

#include "layout/columnsplit/context/column_context.h"

namespace layout {

// The gap between bands at which text begins to run down the page, or ends to do so. Null when there is none.
CJXQDFLR_FloatRange FindKindChangeGap(const ColumnSplit::ColumnContext& context,
                                      const ColumnSplit::ColumnStrips& bands);

}  // namespace layout
