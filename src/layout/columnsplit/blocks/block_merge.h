#pragma once

#include <span>

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// Joins `source` into `target` and returns it. An empty target becomes a copy; an empty source changes
// nothing.
ColumnBlock& MergeColumnBlockInto(const ColumnContext& context, ColumnBlock& target,
                                  const ColumnBlock& source);

// Joins them all, in their order; quicker than one by one.
ColumnBlock JoinColumnBlocks(const ColumnContext& context, std::span<const ColumnBlock> blocks);

}  // namespace layout::ColumnSplit
