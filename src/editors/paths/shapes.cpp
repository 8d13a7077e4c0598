/*
 * Turns a shape and its measures into path points, and finds the point near a given place.
 * BuildShape checks the input and picks the way: a line is two points, while the helpers for
 * rectangles and ellipses draw closed figures whose round parts are Bézier curves, one for each
 * quarter turn. Shapes stay in the coordinates they are given in; HitPathPoint maps points to the
 * page before it compares them.
 */
#include "editors/paths/shapes.h"

#include <algorithm>
#include <cmath>

#include "editors/manager/grips.h"
#include "services/engine_context.h"

namespace editors {
namespace {

constexpr float kCircle = 0.5522848f;  // where the control points of a quarter circle lie, in radii
constexpr float kSmallestCorner = 0.1f;

std::vector<CJXQ_PathPoint> RectangleShape(CJXQ_PointF p, CJXQ_PointF q, float radius, Corner corner) {
  CJXQ_PathData path;
  // Limits the radius to a quarter of the shorter side: 12 in a box of 40 by 20 becomes 5.
  const float r = std::min(radius, std::min(std::abs(p.x - q.x), std::abs(p.y - q.y)) / 4);
  // The tolerance lets a radius of 0.1 that lost a little in rounding still give round corners.
  if (r < kSmallestCorner - kTolerance) {
    path.MoveTo(p.x, p.y);
    path.LineTo(q.x, p.y);
    path.LineTo(q.x, q.y);
    path.LineTo(p.x, q.y);
    path.LineTo(p.x, p.y);
    path.CloseFigure();
    return std::move(path.mutable_points());
  }
  const CJXQ_FloatRect box = CJXQ_FloatRect{p.x, q.x, p.y, q.y}.Normalized();
  // How far the control points lie from the box's corner. With r = 10 it is 4.48 for a path and
  // 5.52 for a clip.
  const float c = r * (corner == Corner::OfPath ? 1 - kCircle : kCircle);
  path.MoveTo(box.left + r, box.bottom);
  path.CurveTo(box.left + c, box.bottom, box.left, box.bottom + c, box.left, box.bottom + r);
  path.LineTo(box.left, box.top - r);
  path.CurveTo(box.left, box.top - c, box.left + c, box.top, box.left + r, box.top);
  path.LineTo(box.right - r, box.top);
  path.CurveTo(box.right - c, box.top, box.right, box.top - c, box.right, box.top - r);
  path.LineTo(box.right, box.bottom + r);
  path.CurveTo(box.right, box.bottom + c, box.right - c, box.bottom, box.right - r, box.bottom);
  path.LineTo(box.left + r, box.bottom);
  path.CloseFigure();
  return std::move(path.mutable_points());
}

std::vector<CJXQ_PathPoint> EllipseShape(CJXQ_PointF centre, float rx, float ry) {
  CJXQ_PathData path;
  const float kx = kCircle * rx, ky = kCircle * ry;
  const auto [x, y] = centre;
  path.MoveTo(x - rx, y);
  path.CurveTo(x - rx, y + ky, x - kx, y + ry, x, y + ry);
  path.CurveTo(x + kx, y + ry, x + rx, y + ky, x + rx, y);
  path.CurveTo(x + rx, y - ky, x + kx, y - ry, x, y - ry);
  path.CurveTo(x - kx, y - ry, x - rx, y - ky, x - rx, y);
  path.CloseFigure();
  return std::move(path.mutable_points());
}

}  // namespace

std::optional<std::vector<CJXQ_PathPoint>> BuildShape(Shape shape, const ShapeSpec& spec, Corner corner) {
  const bool has_corners = spec.points.size() == 2;
  // A radius makes it a circle about the centre, and the points are ignored. Without one, the
  // ellipse fills the box between two points.
  if (shape == Shape::Ellipse && spec.radius > kTolerance)
    return EllipseShape(spec.centre, spec.radius, spec.radius);
  if (!has_corners) return std::nullopt;
  const CJXQ_PointF p = spec.points[0], q = spec.points[1];
  switch (shape) {
    case Shape::Line:
      return std::vector<CJXQ_PathPoint>{{p.x, p.y, pdf::PointKind::Move}, {q.x, q.y, pdf::PointKind::Line}};
    case Shape::Rectangle:
      return RectangleShape(p, q, spec.radius, corner);
    case Shape::Ellipse:
      break;
  }
  const float rx = std::abs(p.x - q.x) / 2, ry = std::abs(p.y - q.y) / 2;
  // The negated comparisons also refuse NaN.
  if (!(rx > kTolerance) || !(ry > kTolerance)) return std::nullopt;
  return EllipseShape((p + q) * 0.5f, rx, ry);
}

std::optional<int> HitPathPoint(std::span<const CJXQ_PathPoint> points, const CJXQ_Matrix& to_page,
                                CJXQ_PointF point, float scale) {
  // Scale 2 gives 5 / 2 + 0.5 = 3. A scale near zero is treated like 2, which avoids the division,
  // and a negative one fails the next check.
  const float reach = (IsNearZero(scale) ? 2.5f : 5 / scale) + 0.5f;
  if (!(reach > 0.5f)) return std::nullopt;
  for (size_t i = 0; i < points.size(); ++i) {
    const CJXQ_PointF away = to_page.Transform(points[i].position()) - point;
    // The reach is a square, and the lowest index wins even if a later point is nearer.
    if (std::abs(away.x) <= reach && std::abs(away.y) <= reach) return static_cast<int>(i);
  }
  return std::nullopt;
}

// Off in a thread without an engine context.
bool IsPointEditingOn() {
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  return context && context->Options().object_editor_switch;
}

}  // namespace editors
