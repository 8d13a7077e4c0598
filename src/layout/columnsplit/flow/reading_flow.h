#pragma once

#include <optional>

#include "layout/basics/geometry.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether the page's text flows past these page objects, none of which belongs to it.
bool IsGapInReadingFlow(const ColumnContext& context, const CJXQDFLR_IntRange& indices);

// Returns whether the page's text flows on across a gap between lines, over a stretch of these. What flows
// over all of `excluded` does not count.
bool IsGapInFlow(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                 const CJXQDFLR_FloatRange& span, const CJXQDFLR_FloatRange& excluded = {});
// Returns whether something in the flow stands over `rows` and covers all of `columns`, and at least so many
// others go on from it.
bool HasLinkedFlowOver(const ColumnContext& context, const CJXQDFLR_FloatRange& rows,
                       const CJXQDFLR_FloatRange& columns, int least_links);

// The box of the one text that flows through a place: `across` its lines, and `along` them. Nothing when no
// text does, or several do.
std::optional<CJXQDFLR_Rect> FindGapFlowItem(const ColumnContext& context, const CJXQDFLR_FloatRange& across,
                                             const CJXQDFLR_FloatRange& along);

}  // namespace layout::ColumnSplit
