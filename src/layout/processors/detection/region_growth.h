#pragma once

// What rules that claim content by its place have in common.

#include "base/function_ref.h"
#include "layout/processors/detection/claim.h"

namespace layout {

// Moves out of `pool` what joins the region, which grows by each element's box, until nothing more does.
// Whatever may join a box must be allowed to join a larger one.
ElementList GrowRegion(
    ElementList& pool, CJXQDFLR_Rect region,
    base::FunctionRef<bool(const CJXQDFLR_Rect& region, const CJXQDFLR_ContentElement& element)> joins);

// Returns whether boxes share more than a sixth of what is around both.
bool BoxesOverlapEnough(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b);
// Each box takes in the later ones that belong to what it has become.
void MergeBoxes(
    DetectedBoxes& boxes,
    base::FunctionRef<bool(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& later)> belong_together);
// Unites boxes that meet, and with `enough` share that much.
void MergeMeetingBoxes(DetectedBoxes& boxes, bool enough);

// Gives back what belongs to a page object of which other parts are loose, unless it `may_stay`.
void KeepPageObjectsWhole(std::vector<ElementList>& groups, ElementList& loose,
                          base::FunctionRef<bool(const CJXQDFLR_ContentElement&)> may_stay);

}  // namespace layout
