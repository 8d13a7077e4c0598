#pragma once

// What stands around a gap, beyond the two blocks beside it: runs of bands, and the section before this one.

#include <optional>

#include "base/function_ref.h"
#include "base/wide_string.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/context/column_block.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Returns what the section above covers along the lines, when both lie on one background. Else it is empty.
const CJXQDFLR_RangeList& ColumnContextNeighbourExtents(const ColumnContext& context);
// Returns whether a gap goes on as a gutter of that section.
bool NeighbourColumnGapMatches(const ColumnContext& context, const CJXQDFLR_RangeList& ranges, int gap);

// Returns how far the bands reach that stand together on one side of a gap between bands. Null when the range
// is no gap.
CJXQDFLR_FloatRange BandBesideGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                  Neighbour side);
// Returns whether the phrases on both sides of such a gap line up.
bool BandPairPhrasesAligned(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

// Returns whether all pieces of text over a stretch of the lines in `band` pass. False when there is none.
// The second test is given all texts at once.
bool AllSpanWordsSatisfy(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                         const CJXQDFLR_FloatRange& span,
                         base::FunctionRef<bool(const CJXQ_WideString&)> test);
bool AllSpanWordsSatisfy(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                         const CJXQDFLR_FloatRange& span,
                         base::FunctionRef<bool(const CJXQ_WideString&)> test,
                         base::FunctionRef<bool(const std::vector<CJXQ_WideString>&)> test_all);

struct BandGroup {
  CJXQDFLR_FloatRange extent;
  CJXQDFLR_RangeList gaps;  // between its columns
};
// Returns the bands whose columns go on from a stretch of the region upwards or downwards. Nothing without
// columns.
std::optional<BandGroup> ExtendGroupAcrossBands(const ColumnContext& context,
                                                const CJXQDFLR_FloatRange& start, Neighbour direction);

// Returns whether the blocks continue the columns of the section around this one, and that looks like a
// table.
bool ColumnsAgreeWithAncestor(const ColumnContext& context, const CJXQDFLR_RangeList& ranges,
                              const std::vector<ColumnBlock>& blocks);
// Returns whether a region that is a single line of that font size is cut at its gaps.
bool IsSeparableOneLineBand(const ColumnContext& context, const CJXQDFLR_RangeList& ranges,
                            std::span<const ColumnBlock> blocks, float font_size);

}  // namespace layout::ColumnSplit
