#pragma once

#include "layout/processors/detection/claim.h"

namespace layout {

// Drops the figures that hold, or lie in, a chart, a stamp or a code; then lets all rules claim their
// content.
void CollectDetectedElements(DetectedLeaf& leaf, const DetectedBoxes& found,
                             const DetectionCandidates& candidates, const AnalysedPage& page);

}  // namespace layout
