#pragma once

// Which gaps inside a block are as wide as gutters, and which remain when blocks are joined?

#include <span>

#include "layout/columnsplit/blocks/block_merge.h"

namespace layout::ColumnSplit {

// The gaps between the block's pieces that part columns. Empty when there is none.
const CJXQDFLR_RangeList& BlockMergedRanges(const ColumnContext& context, const ColumnBlock& block);
// The same, and closes all other gaps between the pieces for the rules that follow.
const CJXQDFLR_RangeList& CloseInnerGaps(const ColumnContext& context, ColumnBlock& block);
// The same as the first for several blocks, joined in that order: see JoinColumnBlocks.
CJXQDFLR_RangeList MergeBlocksRangesInto(const ColumnContext& context, std::span<const ColumnBlock> blocks,
                                         JoinedStart* start = nullptr);

ColumnBlock JoinedForTrial(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b);
// The gaps that a first look at the joined blocks leaves open: fewer filters have tried to close them.
CJXQDFLR_RangeList PairMergedGaps(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b);
CJXQDFLR_RangeList MergedBlocksGaps(const ColumnContext& context, std::span<const ColumnBlock> blocks);

void ForgetGapLists(ColumnContext& context);

}  // namespace layout::ColumnSplit
