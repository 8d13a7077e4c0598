#pragma once

#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether a band is a figure, with its labels if it has any.
bool IsFigureBand(const ColumnContext& context, const ColumnBlock& block);

}  // namespace layout::ColumnSplit
