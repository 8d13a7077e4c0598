#pragma once

#include "layout/processors/detection/claim.h"

namespace layout {

// Gives charts and figures the titles, labels and legends that stand beside them, and the words within.
void CollectTexts(DetectedLeaf& leaf, const DetectedBoxes& found, bool has_cut_charts);

}  // namespace layout
