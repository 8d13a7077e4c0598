#pragma once

// What do the bands over a stretch of the region have at one gap between columns?

#include "layout/columnsplit/context/column_block.h"

namespace layout::ColumnSplit {

// Returns whether the text on both sides of the gap shares its baselines, in every band that reaches there.
// False without a band.
bool AreRowsBaselineAlignedAcrossGap(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                     const CJXQDFLR_FloatRange& gap);
// Returns whether figures stand in the lines there.
bool IsInlineFigureAcross(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                          const CJXQDFLR_FloatRange& gap);
// Returns where the icons stand that most of the bands have beside the gap, on one side of it and within
// `reach`. Null when there are none.
CJXQDFLR_FloatRange IconOrLinkGapAcross(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                                        const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& reach);
// Returns whether most of the blocks over a range lie on one light highlight, and none of them has columns.
bool IsLightHighlightBackgroundSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& range,
                                    Axis axis);

}  // namespace layout::ColumnSplit
