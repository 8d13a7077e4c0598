/*
 * Decides from boxes alone whether two things overlap enough to matter and which is read first.
 */
#include "layout/elements/order/topological_order.h"

namespace layout {

bool OverlapSubstantially(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kLeastShare = 0.2f;
  const CJXQDFLR_Rect common = a.Intersection(b);
  return common.HasArea() && common.Area() >= kLeastShare * std::min(a.Area(), b.Area());
}

bool IsBefore(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, const ReadingFrame& frame) {
  for (const LogicalEdge edge : {kHead, kLineStart}) {
    const float inset = frame.Inset(a, b, edge);
    if (inset < 0) return true;
    // From 0 up to kEpsilon counts as level and leaves it to the next edge.
    if (inset >= kEpsilon) return false;
  }
  return a.Contains(b);
}

bool IsReadBefore(CJXQDFLR_Rect a, CJXQDFLR_Rect b, const ReadingFrame& frame) {
  if (a.Area() < b.Area()) {
    a.Intersect(b);
  } else if (b.Area() < a.Area()) {
    // Equal areas leave both boxes uncut.
    b.Intersect(a);
  }
  return IsBefore(a, b, frame);
}

}  // namespace layout
