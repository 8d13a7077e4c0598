#pragma once

#include "layout/processors/figures/figure_groups.h"

namespace layout {

// Puts a figure in the place of each group: its graphics as one, and the text in it.
//
//   [path] [path] [label] [paragraph]  ->  [figure: [paths] [label]] [paragraph]
void BuildFigureElements(const std::vector<FigureGroup>& groups);

// A group of nothing but drawings, or of nothing but pictures, in a place that the service names: one figure.
void MergeFigureDivs(CJXQDFLR_StructureElement& root, const FigureRegions& regions);

}  // namespace layout
