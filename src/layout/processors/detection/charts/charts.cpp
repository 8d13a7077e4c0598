/*
 * Does nothing: no candidates are returned, claims stay as they are, and no cut is reported.
 */
#include "layout/processors/detection/charts/charts.h"

namespace layout {

ElementList CollectChartCandidates(AnalysedPage&) { return {}; }

void CollectFlowCharts(Claim&) {}
void CollectAxisCharts(Claim&) {}
void CollectPieCharts(Claim&) {}

bool RestoreCharts(DetectedLeaf&, const DetectedBoxes&) { return false; }

}  // namespace layout
