#pragma once

// Axis charts, flow charts and pie charts.

#include "layout/processors/detection/claim.h"

namespace layout {

ElementList CollectChartCandidates(AnalysedPage& page);

void CollectFlowCharts(Claim& claim);
void CollectAxisCharts(Claim& claim);
void CollectPieCharts(Claim& claim);

// One box often covers several charts, or a chart with what is no part of it: cuts the regions of charts and
// formulas apart and lets go of the rest. Returns whether an axis chart was cut.
bool RestoreCharts(DetectedLeaf& leaf, const DetectedBoxes& found);

}  // namespace layout
