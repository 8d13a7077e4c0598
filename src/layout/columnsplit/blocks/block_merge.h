#pragma once

#include <span>

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// Joins `source` into `target` and returns it. An empty target becomes a copy; an empty source changes
// nothing.
ColumnBlock& MergeColumnBlockInto(const ColumnContext& context, ColumnBlock& target,
                                  const ColumnBlock& source);

// What many blocks come to, but for the last few.
struct JoinedStart {
  const ColumnBlock* first = nullptr;
  size_t count = 0;
  ColumnBlock joined;
};

// Joins them all, in their order; quicker than one by one. Who asks for long lists that begin alike passes
// the same `start`, and their common part is joined once. The blocks must stay where they are.
ColumnBlock JoinColumnBlocks(const ColumnContext& context, std::span<const ColumnBlock> blocks,
                             JoinedStart* start = nullptr);

}  // namespace layout::ColumnSplit
