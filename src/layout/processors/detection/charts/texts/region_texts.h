#pragma once

#include "layout/processors/detection/claim.h"

namespace layout {

// What is loose on the page and may belong to a region.
struct LooseContent {
  ElementList texts;  // graphics too, where characters were recognised in them
  ElementList paths;  // the other ones
};

// Regions with one box get what else that box covers: it is often larger than what was first found in it.
void GrowRegionsByDetections(std::vector<DetectedRegion*> regions, const DetectedBoxes& found,
                             LooseContent& content);
// The words in its boxes, then words of the same size that touch it, if asked for.
void CollectFlowChartText(std::vector<DetectedRegion*> regions, LooseContent& content, bool takes_touching);

// Gives back paragraphs that a figure's box has cut into, and the words around a photograph.
void ReleaseFigureTexts(std::vector<DetectedRegion*> figures, LooseContent& content);

}  // namespace layout
