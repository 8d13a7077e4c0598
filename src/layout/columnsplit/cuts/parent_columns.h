#pragma once

// A region is often one of several that were cut from a larger one. Does it go on where that left off?

#include <vector>

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// Returns whether the region is a column of several, and the blocks fill its whole height. Unless `loose`,
// the blocks must not be rows of a table either, or else continue one.
bool FollowsParentColumns(const ColumnContext& context, const CJXQDFLR_RangeList& ranges,
                          const std::vector<ColumnBlock>& blocks, bool loose);

// Returns whether the section around the region's columns reads like a table without rules.
bool AncestorSplitSuggestsColumns(const ColumnContext& context);

}  // namespace layout::ColumnSplit
