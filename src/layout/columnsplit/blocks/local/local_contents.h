#pragma once

#include "layout/columnsplit/blocks/local/local_answer.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether that is what a band of lines has at `range`, a place along them. No for columns.
bool Recognize(const ColumnContext& context, const ColumnBlock& block, LocalQuestion question,
               const CJXQDFLR_FloatRange& range);

}  // namespace layout::ColumnSplit
