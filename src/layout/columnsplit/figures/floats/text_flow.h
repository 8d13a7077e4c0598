#pragma once

#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// Notes which lines of text flow past the figure, and on above or below it, if any.
void NoteTextFlow(const ColumnContext& context, FigureRecord& figure);

}  // namespace layout::ColumnSplit
