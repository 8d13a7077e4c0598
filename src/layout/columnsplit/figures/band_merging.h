#pragma once

#include "layout/columnsplit/figures/figure_band.h"

namespace layout::ColumnSplit {

// Joins bands over the gaps that lie inside one figure, or between a figure and its parts.
void MergeFigureBands(const ColumnContext& context, FigureBands& bands);

// Two neighbouring bands, and the gap between them. True when it parts no figures.
struct BandPair {
  FigureBand &before, &after;
  CJXQDFLR_FloatRange gap;

  Axis axis() const { return before.axis; }
  CJXQDFLR_FloatRange Extent() const { return before.extent.United(after.extent); }
};
bool IsGapInsideFigure(const ColumnContext& context, const BandPair& pair, bool is_irregular);
// Returns whether the bands are anything but a row of graphics with narrow gaps.
bool HasIrregularFigureGap(const ColumnContext& context, const FigureBands& bands);

}  // namespace layout::ColumnSplit
