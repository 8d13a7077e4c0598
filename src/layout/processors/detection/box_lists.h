#pragma once

#include <vector>

#include "layout/framework/detected_box.h"

namespace layout {

// Unites boxes that overlap, or are no further apart than `distance` both across and down; with kHorizontal
// they must meet vertically.
enum class Reach : uint8_t { kHorizontal, kBoth };
void MergeCloseSegments(std::vector<CJXQDFLR_Rect>& boxes, float distance, Reach reach = Reach::kBoth);

// Returns 0 for boxes that are apart.
constexpr float IntersectionArea(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  const CJXQDFLR_Rect common = a.Intersection(b);
  return common.HasArea() ? common.Area() : 0;
}

// The share of the box around both that both cover.
inline float SharedOfBoth(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return a.Intersection(b).Area() / (a.United(b).Area() + kEpsilon);
}

// Unites detections of which one lies nearly inside the other. The first one keeps its label and score.
void MergeNestedDetections(std::vector<CJXQDFLR_DetectedBox>& detections);

}  // namespace layout
