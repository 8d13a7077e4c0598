/*
 * Bundles what the analyses of a page yield: the candidates and the picture's limits.
 */
#pragma once

#include "layout/processors/detection/candidates.h"
#include "layout/processors/detection/page_picture.h"

namespace layout {

struct Analyses {
  DetectionCandidates candidates;
  PictureLimits picture;
};
Analyses RunAnalyses(AnalysedPage& page);

}  // namespace layout
