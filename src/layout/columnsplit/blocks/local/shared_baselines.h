#pragma once

#include "layout/columnsplit/blocks/local/local_answer.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether the pieces of a band that a gap parts, or those at a place, stand on the same rows: then it
// lies inside lines of text.
LocalAnswer FindSharedBaselines(const ColumnContext& context, const ColumnBlock& band,
                                const CJXQDFLR_FloatRange& probe);

}  // namespace layout::ColumnSplit
