#pragma once

// The comparisons that the rules of the merges share.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "base/geometry.h"

inline bool FloatPointsNearlyEqual(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kSameEdge = 1e-6f;
  return std::abs(a.left - b.left) < kSameEdge && std::abs(a.right - b.right) < kSameEdge &&
         std::abs(a.bottom - b.bottom) < kSameEdge && std::abs(a.top - b.top) < kSameEdge;
}

inline bool PointsDiffer(CJXQ_PointF a, CJXQ_PointF b) {
  return !(std::abs(a.x - b.x) < FLT_EPSILON && std::abs(a.y - b.y) < FLT_EPSILON);
}

// Returns whether they are less than a degree apart.
inline bool AnglesNearlyEqual(float a, float b) { return std::abs(std::remainder(a - b, 360.0f)) < 1; }

namespace pdf {

inline constexpr float kEdgeTolerance = 0.0001f;
inline constexpr float kSinFiveDegrees = 0.0872f;

// Shares of the smaller box's height or width.
inline constexpr float kSameRowOverlap = 0.4f;
inline constexpr float kCoveringOverlap = 0.9f;
inline constexpr float kLeastInkOverlap = 0.1f;  // of two texts in one row

inline bool AtMost(float a, float b) { return a - b < kEdgeTolerance; }

inline bool ShareRow(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return a.VerticalOverlapAtLeast(b, kSameRowOverlap);
}

// Returns whether they are no further apart than the taller one is high.
inline bool AreNeighbours(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return a.HorizontalGapWithinRatio(b, 1.0f);
}

inline bool ContinuesRow(const CJXQ_FloatRect& row, const CJXQ_FloatRect& box) {
  return ShareRow(row, box) && AreNeighbours(row, box);
}

inline bool OverlapBothWays(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b, float share) {
  return a.HorizontalOverlapAtLeast(b, share) && a.VerticalOverlapAtLeast(b, share);
}

// The gap is negative where they overlap.
inline float HorizontalGap(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return std::max(a.left, b.left) - std::min(a.right, b.right);
}

inline CJXQ_FloatRect United(CJXQ_FloatRect a, const CJXQ_FloatRect& b) {
  a.Union(b);
  return a;
}

}  // namespace pdf
