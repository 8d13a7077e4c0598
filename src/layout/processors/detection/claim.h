#pragma once

// How detected regions get their content. Each rule is a function
//
//   void CollectFormulas(Claim& claim);
//
// with a row in step/claims.cpp: it moves elements out of the leaf's loose ones into a region, for every box
// that holds something suitable, and gives back what it refuses.

#include "layout/framework/detected_box.h"
#include "layout/processors/detection/candidates.h"
#include "layout/processors/detection/detected_leaf.h"

namespace layout {

using DetectedBoxes = std::vector<CJXQDFLR_DetectedBox>;

struct Claim {
  DetectedLeaf& leaf;
  DetectedBoxes boxes;  // of the rule's labels, nested ones united; the rule may change its copy
  const DetectionCandidates::Set& candidates;
  const DetectionCandidates& all_candidates;
  const AnalysedPage& page;
};

// Returns whether a path or an image lies behind most of the page, and so belongs to no region.
bool IsPageBackground(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& page);

}  // namespace layout
