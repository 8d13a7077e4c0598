#include "pdf/annot/appearance/arcs.h"

#include <algorithm>
#include <cmath>

using pdf::ArcCurves;
using pdf::CubicCurve;

namespace {

constexpr float kQuarterHandle = 0.55228f;  // from a quarter's end to its control point, in radii
constexpr double kFullTurn = 360;
constexpr double kQuarterTurn = 90;
constexpr double kSmallestAngle = 1e-4;

CJXQ_PointF Between(CJXQ_PointF a, CJXQ_PointF b, float t) { return a + (b - a) * t; }

// The parameter at which the quarter of a circle from (1, 0) to (0, 1) reaches an angle of 0 to 90 degrees.
float QuarterParameter(double degrees) {
  constexpr double k = kQuarterHandle;
  const double angle = base::DegreesToRadians(static_cast<float>(degrees));
  double t = degrees / kQuarterTurn;
  for (int step = 0; step < 3; ++step) {  // Newton's method on the distance from the ray
    const double s = 1 - t;
    const double x = s * s * s + 3 * s * s * t + 3 * k * s * t * t;
    const double y = 3 * k * s * s * t + 3 * s * t * t + t * t * t;
    const double dx = 3 * (k - 1) * 2 * s * t - 3 * k * t * t;
    const double dy = 3 * k * s * s + 6 * (1 - k) * s * t;
    t -= (y * std::cos(angle) - x * std::sin(angle)) / (dy * std::cos(angle) - dx * std::sin(angle));
  }
  return static_cast<float>(std::clamp(t, 0.0, 1.0));
}

// Clockwise from 90 degrees times `quarter`.
CubicCurve QuarterOfEllipse(const CJXQ_FloatRect& box, int quarter) {
  constexpr CJXQ_PointF kEnds[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
  const CJXQ_PointF from = kEnds[(quarter % 4 + 4) % 4], to = kEnds[(quarter % 4 + 5) % 4];
  const CJXQ_PointF centre = box.Center();
  const auto at = [&](CJXQ_PointF p) {
    return CJXQ_PointF{centre.x + p.x * box.Width() / 2, centre.y + p.y * box.Height() / 2};
  };
  return {at(from), at(from + to * kQuarterHandle), at(to + from * kQuarterHandle), at(to)};
}

}  // namespace

ArcCurves ArcToBezierPoints(const CJXQ_FloatRect& box, float start, float sweep) {
  double from = std::isfinite(start) ? std::fmod(start, kFullTurn) : 0;
  const double end = from + std::clamp<double>(std::isfinite(sweep) ? sweep : 0, -kFullTurn, kFullTurn);
  const bool clockwise = end > from;

  ArcCurves arc{EllipsePointAtAngle(box, static_cast<float>(from)), {}};
  while (std::abs(end - from) > kSmallestAngle) {
    const int quarter = clockwise ? base::FloorToInt((from + kSmallestAngle) / kQuarterTurn)
                                  : base::CeilToInt((from - kSmallestAngle) / kQuarterTurn) - 1;
    const double quarter_start = quarter * kQuarterTurn;
    const double to = clockwise ? std::min(end, quarter_start + kQuarterTurn) : std::max(end, quarter_start);
    const auto [first, last] = std::minmax(from, to);
    CubicCurve curve = SplitBezierSegment(QuarterOfEllipse(box, quarter),
                                          QuarterParameter(std::max(first - quarter_start, 0.0)),
                                          QuarterParameter(std::min(last - quarter_start, kQuarterTurn)));
    if (!clockwise) std::ranges::reverse(curve);
    arc.points.insert(arc.points.end(), curve.begin() + 1, curve.end());
    from = to;
  }
  return arc;
}

bool AppendArcToPath(CJXQ_PathData& path, const CJXQ_FloatRect& box, float start, float sweep) {
  if (box.IsEmpty()) return false;
  const ArcCurves arc = ArcToBezierPoints(box, start, sweep);
  path.Clear();
  path.MoveTo(arc.start.x, arc.start.y);
  for (const CJXQ_PointF point : arc.points) path.AppendPoint({point.x, point.y, pdf::PointKind::Bezier});
  return true;
}

CJXQ_PointF EllipsePointAtAngle(const CJXQ_FloatRect& box, float angle) {
  const double turned = angle - kFullTurn * std::floor(angle / kFullTurn);
  const int quarter = base::ToIntClamped(turned / kQuarterTurn);
  const float t = QuarterParameter(turned - quarter * kQuarterTurn);
  return SplitBezierSegment(QuarterOfEllipse(box, quarter), t, 1)[0];
}

CubicCurve SplitBezierSegment(const CubicCurve& curve, float from, float to) {
  // The point of the curve whose three steps of interpolation use these parameters (its "blossom").
  const auto blossom = [&](float r, float s, float t) {
    const CJXQ_PointF a = Between(curve[0], curve[1], r), b = Between(curve[1], curve[2], r),
                      c = Between(curve[2], curve[3], r);
    return Between(Between(a, b, s), Between(b, c, s), t);
  };
  if (from == 0 && to == 1) return curve;
  return {blossom(from, from, from), blossom(from, from, to), blossom(from, to, to), blossom(to, to, to)};
}

float SignedArea(CJXQ_PointF a, CJXQ_PointF b, CJXQ_PointF c) {
  return (b.y - c.y) * (a.x - c.x) - (a.y - c.y) * (b.x - c.x);
}

float LineInterpolateY(float x, CJXQ_PointF a, CJXQ_PointF b) {
  constexpr float kUpright = 0.1f;
  const float run = b.x - a.x;
  return std::abs(run) < kUpright ? 0 : a.y + (x - a.x) * (b.y - a.y) / run;
}

std::optional<pdf::Crossing> SegmentIntersection(CJXQ_PointF first_start, CJXQ_PointF first_end,
                                                 CJXQ_PointF second_start, CJXQ_PointF second_end) {
  // Where each segment crosses the other's line, as a share of its length.
  const auto crosses_at = [](CJXQ_PointF from, CJXQ_PointF to, CJXQ_PointF line_start, CJXQ_PointF line_end) {
    const float before = SignedArea(line_start, line_end, from);
    return before / (before - SignedArea(line_start, line_end, to));  // parallel: infinite or NaN
  };
  const float share = crosses_at(first_start, first_end, second_start, second_end);
  const float other_share = crosses_at(second_start, second_end, first_start, first_end);
  if (!(share >= 0 && share <= 1 && other_share >= 0 && other_share <= 1)) return std::nullopt;
  const CJXQ_PointF point = Between(first_start, first_end, share);
  return pdf::Crossing{point, std::hypot(point.x - first_start.x, point.y - first_start.y)};
}

std::array<CJXQ_PointF, 3> ArrowHeadPoints(CJXQ_PointF centre, float length, float half_angle) {
  const float half_height = length / 2 / std::tan(base::DegreesToRadians(half_angle));
  return {{{centre.x + half_height, centre.y},
           {centre.x - half_height, centre.y + length},
           {centre.x - half_height, centre.y - length}}};
}
