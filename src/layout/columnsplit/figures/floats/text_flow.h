#pragma once

#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// Whether lines of text flow past the figure, and on above or below it. Notes what does.
bool DoesTextFlowPast(ColumnContext& context, FigureRecord& figure);

}  // namespace layout::ColumnSplit
