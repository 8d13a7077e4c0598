#pragma once

// Which gaps inside a block are as wide as gutters, and which remain when blocks are joined?

#include <span>

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// The gaps between the block's pieces that part columns. Empty when there is none.
const CJXQDFLR_RangeList& BlockMergedRanges(const ColumnContext& context, ColumnBlock& block);
// The same for several blocks, joined in that order.
CJXQDFLR_RangeList MergeBlocksRangesInto(const ColumnContext& context, std::span<const ColumnBlock> blocks);

ColumnBlock JoinedForTrial(const ColumnContext& context, ColumnBlock& a, ColumnBlock& b);
// The gaps that a first look at the joined blocks leaves open: fewer filters have tried to close them.
CJXQDFLR_RangeList PairMergedGaps(const ColumnContext& context, ColumnBlock& a, ColumnBlock& b);
CJXQDFLR_RangeList MergedBlocksGaps(const ColumnContext& context, std::span<ColumnBlock> blocks);

void ForgetGapLists(ColumnContext& context);

}  // namespace layout::ColumnSplit
