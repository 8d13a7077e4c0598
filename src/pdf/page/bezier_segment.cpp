/*
 * Evaluates, halves and bounds a cubic Bézier curve. The bounding box starts from the two end
 * points and grows by the points where x or y turns, found as roots of the derivative. The control
 * box merely encloses all four points, so it may be larger.
 */
#include "pdf/page/bezier_segment.h"

#include <cmath>

namespace {

constexpr float kNegligibleCoefficient = 0.0001f;
constexpr float kNoRoot = -1;

// The parameters at which one coordinate of the curve stands still.
std::array<float, 2> TurningPoints(float p0, float p1, float p2, float p3) {
  // The derivative is a*t*t + b*t + c. For 0, 1, 1, 0, a is 0, b is -6 and c is 3, so the linear
  // case below gives 0.5.
  const float a = 3 * (-p0 + 3 * p1 - 3 * p2 + p3);
  const float b = 6 * (p0 - 2 * p1 + p2);
  const float c = 3 * (p1 - p0);
  if (std::abs(a) < kNegligibleCoefficient) {
    return {std::abs(b) >= kNegligibleCoefficient ? -c / b : kNoRoot, kNoRoot};
  }
  const float discriminant = b * b - 4 * a * c;
  if (discriminant < 0) return {kNoRoot, kNoRoot};
  const float root = std::sqrt(discriminant);
  return {(-b + root) / (2 * a), (-b - root) / (2 * a)};
}

CJXQ_PointF Midpoint(CJXQ_PointF a, CJXQ_PointF b) { return (a + b) * 0.5f; }

}  // namespace

CJXQ_PointF CJXQ_BezierSegment::PointAt(float t) const {
  const float s = 1 - t;
  return p0 * (s * s * s) + p1 * (3 * s * s * t) + p2 * (3 * s * t * t) + p3 * (t * t * t);
}

std::array<CJXQ_BezierSegment, 2> CJXQ_BezierSegment::Split() const {
  const CJXQ_PointF first = Midpoint(p0, p1);
  const CJXQ_PointF between = Midpoint(p1, p2);
  const CJXQ_PointF last = Midpoint(p2, p3);
  const CJXQ_PointF before = Midpoint(first, between);
  const CJXQ_PointF after = Midpoint(between, last);
  const CJXQ_PointF middle = Midpoint(before, after);
  return {{{p0, first, before, middle}, {middle, after, last, p3}}};
}

CJXQ_FloatRect CJXQ_BezierSegment::GetControlBox() const {
  CJXQ_FloatRect box{p0.x, p0.x, p0.y, p0.y};
  for (const CJXQ_PointF& p : {p1, p2, p3}) box.UpdateRect(p.x, p.y);
  return box;
}

CJXQ_FloatRect CJXQ_BezierSegment::GetBoundingBox() const {
  CJXQ_FloatRect box{p0.x, p0.x, p0.y, p0.y};
  box.UpdateRect(p3.x, p3.y);
  // A curve stays within the hull of its four points, so if the inner two do not widen the box, no
  // turning point can.
  if (box == GetControlBox()) return box;

  for (const auto& roots : {TurningPoints(p0.x, p1.x, p2.x, p3.x), TurningPoints(p0.y, p1.y, p2.y, p3.y)}) {
    for (const float t : roots) {
      // Drops kNoRoot and turns beyond the ends; written as a negation, it drops NaN too.
      if (!(t >= 0 && t <= 1)) continue;
      const CJXQ_PointF extreme = PointAt(t);
      box.UpdateRect(extreme.x, extreme.y);
    }
  }
  return box;
}
