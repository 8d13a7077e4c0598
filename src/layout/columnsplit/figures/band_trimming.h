#pragma once

#include <optional>

#include "layout/columnsplit/figures/figure_band.h"

namespace layout::ColumnSplit {

// Leaves out what is no part of the figure in each of these bands of lines.
void TrimToFigures(const ColumnContext& context, FigureBands& bands);

// The rules that underline the text at `place`, a stretch across the lines; null when there are none.
CJXQDFLR_FloatRange GetTrailingRecordSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& place);

// Returns smaller bands for one that holds all of the region; nothing when it is to stay whole.
std::optional<CJXQDFLR_RangeList> SplitSingleBand(const ColumnContext& context, const FigureBand& band);

}  // namespace layout::ColumnSplit
