#pragma once

// Does a band hold a figure?

#include "layout/columnsplit/figures/figure_band.h"

namespace layout::ColumnSplit {

// Drops the bands that hold none.
void KeepFigures(const ColumnContext& context, FigureBands& bands);

// Returns whether it is graphics with rules that stick out of them, such as a chart: they fill the band, and
// their outline is uneven.
bool IsFigureBandRuleDrawing(const ColumnContext& context, const FigureBand& band);
// Returns whether graphics and rules hold all of its text.
bool IsContentInsideGraphics(const ColumnContext& context, const FigureBand& band, float unit);
// Returns whether the text around the graphics is no more than their labels: an annotation holds all of it.
bool IsContentInsideAnnotations(const ColumnContext& context, const FigureBand& band, float unit);
// Returns whether it lies in a part of the region that has columns of its own.
bool HasFigureBandMergedGaps(const ColumnContext& context, const FigureBand& band);
// Returns whether most blocks there are figures already.
bool AreFigureBandBlocksFigures(const ColumnContext& context, const FigureBand& band);

}  // namespace layout::ColumnSplit
