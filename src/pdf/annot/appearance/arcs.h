#pragma once

// Arcs of ellipses as cubic curves, and the plane geometry of handles and arrows.
//
// Angles are degrees, clockwise from the middle of the right edge of the ellipse's box. A negative sweep runs
// counter-clockwise; one of more than a full turn is a full turn.

#include <array>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "graphics/raster/path_data.h"

namespace pdf {

using CubicCurve = std::array<CJXQ_PointF, 4>;

struct ArcCurves {
  CJXQ_PointF start;
  std::vector<CJXQ_PointF> points;  // three for each curve: two control points and its end
};

struct Crossing {
  CJXQ_PointF point;
  float distance = 0;  // from the start of the first segment
};

}  // namespace pdf

pdf::ArcCurves ArcToBezierPoints(const CJXQ_FloatRect& box, float start, float sweep);
// Makes the arc the whole path. False, and the path stays as it is, for an empty box.
bool AppendArcToPath(CJXQ_PathData& path, const CJXQ_FloatRect& box, float start, float sweep);
CJXQ_PointF EllipsePointAtAngle(const CJXQ_FloatRect& box, float angle);

// The piece of the curve between two parameters, from 0 to 1.
pdf::CubicCurve SplitBezierSegment(const pdf::CubicCurve& curve, float from, float to);

// Returns twice the area of the triangle; it is positive if that runs counter-clockwise.
float SignedArea(CJXQ_PointF a, CJXQ_PointF b, CJXQ_PointF c);
// The height at `x` of the line through both points; 0 if that is upright.
float LineInterpolateY(float x, CJXQ_PointF a, CJXQ_PointF b);
// Returns nothing for segments that do not meet, and for parallel ones.
std::optional<pdf::Crossing> SegmentIntersection(CJXQ_PointF first_start, CJXQ_PointF first_end,
                                                 CJXQ_PointF second_start, CJXQ_PointF second_end);
// An arrow head that points to the right: its tip, then the corners of its base, which is twice `length`
// long. The middle of the height is at `centre`.
std::array<CJXQ_PointF, 3> ArrowHeadPoints(CJXQ_PointF centre, float length, float half_angle);
