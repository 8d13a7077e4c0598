#pragma once

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// The region may lie below the head of a table without rules, which was cut off before. The blanks between
// its keys, along the lines; empty when there is no such head.
CJXQDFLR_RangeList GetBlanksBetweenKeys(const ColumnContext& context);

// Returns whether a band of the region holds the values of those keys.
bool IsHeaderKeyBand(const ColumnContext& context, const CJXQDFLR_FloatRange& band);
// Returns whether the head is the last row of a table, and its cells stay apart as keys.
bool AreKeyCellGapsHeaderGaps(const ColumnContext& context);
// Returns whether a gap between the band's columns lies between two keys.
bool IsInHeaderKeyRange(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                        const CJXQDFLR_FloatRange& gap);

}  // namespace layout::ColumnSplit
