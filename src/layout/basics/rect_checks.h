#pragma once

#include "layout/basics/geometry.h"

namespace layout {

// Returns whether the boxes meet, or are at most a twentieth of the second one, or 2.5 units, apart.
inline bool RectsNear(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kShare = 0.05f, kLeast = 2.5f;
  if (a.IsEmpty() || b.IsEmpty()) return false;
  const float dx = std::max(kShare * b.Width(), kLeast), dy = std::max(kShare * b.Height(), kLeast);
  return b.bottom - a.top <= dy && a.bottom - b.top <= dy && a.left - b.right <= dx && b.left - a.right <= dx;
}

}  // namespace layout
