#pragma once

// Runs the filters that close gaps which part nothing: see gap_filter.h.

#include <vector>

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

enum class FirstOrderChain : uint8_t {
  kFull,     // over the columns of a region, before it is cut
  kReduced,  // a first look
  kBlock,    // over the pieces of a block
};

// All of them change `ranges` and `blocks`, which have one entry for each other. `unit` is the font size that
// counts there.
void RunGapFilters(const ColumnContext& context, CJXQDFLR_RangeList& ranges, std::vector<ColumnBlock>& blocks,
                   float unit, FirstOrderChain chain);
// Filters over the bands of a region; then takes a first look into each band.
void RunBandFilters(const ColumnContext& context, CJXQDFLR_RangeList& ranges,
                    std::vector<ColumnBlock>& blocks, float unit);
// Filters over the pieces of one block, which are made if need be. This is done once for each block.
void RunBlockFilters(const ColumnContext& context, ColumnBlock& block);

}  // namespace layout::ColumnSplit
