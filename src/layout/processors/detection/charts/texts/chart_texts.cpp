#include "layout/processors/detection/charts/texts/chart_texts.h"

namespace layout {

void CollectTexts(DetectedLeaf&, const DetectedBoxes&, bool) {}

}  // namespace layout
