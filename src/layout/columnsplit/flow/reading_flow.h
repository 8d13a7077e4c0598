#pragma once

#include <optional>

#include "layout/basics/geometry.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Whether the page's text flows past these page objects, none of which belongs to it.
bool IsGapInReadingFlow(ColumnContext& context, const CJXQDFLR_IntRange& indices);

// The box of the one text that flows through a place: `across` its lines, and `along` them. Nothing when no
// text does, or several do.
std::optional<CJXQDFLR_Rect> FindGapFlowItem(ColumnContext& context, const CJXQDFLR_FloatRange& across,
                                             const CJXQDFLR_FloatRange& along);

}  // namespace layout::ColumnSplit
