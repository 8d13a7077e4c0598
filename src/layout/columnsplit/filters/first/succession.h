#pragma once

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// Returns whether two blocks are pieces of the same lines: their lines break at the gap, and yet were written
// across it. `strict` also asks whether one line alone is enough to tell.
bool RObjIdxSuccessAcross(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                          const CJXQDFLR_FloatRange& gap, bool strict);

}  // namespace layout::ColumnSplit
