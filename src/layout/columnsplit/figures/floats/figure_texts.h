#pragma once

#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// The text that belongs to a figure, and not to what flows past it: labels beside it and a caption, at its
// height and up to three lines beyond.
ElementList FindTextsOfFigure(const ColumnContext& context, const FigureRecord& figure);

}  // namespace layout::ColumnSplit
