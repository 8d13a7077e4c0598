#pragma once

#include <array>

#include "base/geometry.h"

// One cubic curve: its start, two control points and its end.
struct CJXQ_BezierSegment {
  CJXQ_PointF PointAt(float t) const;
  // The two halves.
  std::array<CJXQ_BezierSegment, 2> Split() const;
  // The box of the four points, and the smaller one of the curve itself.
  CJXQ_FloatRect GetControlBox() const;
  CJXQ_FloatRect GetBoundingBox() const;

  CJXQ_PointF p0, p1, p2, p3;
};
