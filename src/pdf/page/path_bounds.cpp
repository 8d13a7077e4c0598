// How far a stroked path reaches: its points, the extremes of its curves, the tips of its miter joins,
// and half the line width around all that.

#include <algorithm>
#include <cmath>

#include "pdf/page/bezier_segment.h"
#include "pdf/page/path.h"

namespace {

using Points = std::span<const CJXQ_PathPoint>;

constexpr float kFullTurn = 6.2831855f;
constexpr float kTolerance = 0.0001f;

bool IsNear(float angle, float other) { return std::abs(angle - other) < kTolerance; }
bool IsVerticalAngle(float angle) { return IsNear(angle, kFullTurn / 4) || IsNear(angle, kFullTurn * 3 / 4); }
bool IsHorizontalAngle(float angle) { return IsNear(angle, 0) || IsNear(angle, kFullTurn / 2); }

float WithinFullTurn(float angle) { return angle < 0 ? angle + kFullTurn : angle; }

float DirectionOf(CJXQ_PointF vector) {
  return vector == CJXQ_PointF{} ? 0 : WithinFullTurn(std::atan2(vector.y, vector.x));
}

// From a corner to the tip of its miter, less the half width by which the whole box grows later.
CJXQ_PointF MiterTip(CJXQ_PointF before, CJXQ_PointF corner, CJXQ_PointF after,
                     const CJXQPDF_Path::Pen& pen) {
  const float to_before = DirectionOf(before - corner);
  const float to_after = DirectionOf(after - corner);
  // The arms enclose an angle or, counted the other way round, a full turn less it. Halved, both
  // have the same sine, so the sense of the path does not matter.
  const float sine = std::abs(std::sin(WithinFullTurn(to_after - to_before) / 2));
  // A miter is 1 / sine line widths long, so a limit of 10 cuts it below a sine of 0.1. The
  // negated test also bevels on NaN, and a zero sine never reaches the division.
  const bool is_bevelled = !(sine * pen.miter_limit >= 1);
  if (is_bevelled) return {};

  const float half_width = pen.line_width / 2;
  const float length = std::abs(half_width / sine);
  // The angle is mirrored, which flips the sign of y. AddMiterTips widens the box on both sides of
  // the corner, so the sign makes no difference.
  const float direction = kFullTurn - (to_before + to_after) / 2;
  const auto shorten = [&](float offset) {
    // An offset of almost zero stays, since taking off half a width would push it out on the other
    // side.
    if (std::abs(offset) < kTolerance) return offset;
    return offset > 0 ? offset - half_width : offset + half_width;
  };
  // Beside an arm that runs along an axis the tip is half a width off, which the later growth
  // covers.
  const bool has_vertical = IsVerticalAngle(to_before) || IsVerticalAngle(to_after);
  const bool has_horizontal = IsHorizontalAngle(to_before) || IsHorizontalAngle(to_after);
  return {has_vertical ? 0 : shorten(std::cos(direction) * length),
          has_horizontal ? 0 : shorten(std::sin(direction) * length)};
}

// The point that follows, which for the last is the first. One repetition of a point is passed over.
CJXQ_PointF PointAfter(Points points, size_t index) {
  size_t next = index + 1 < points.size() ? index + 1 : 0;
  if (points[next].position() == points[index].position() && next + 1 < points.size()) ++next;
  return points[next].position();
}

CJXQ_FloatRect BoxOfCentreLine(Points points) {
  CJXQ_FloatRect box{points[0].x, points[0].x, points[0].y, points[0].y};
  for (size_t i = 1; i < points.size(); ++i) {
    if (points[i].kind != pdf::PointKind::Bezier) {
      box.UpdateRect(points[i].x, points[i].y);
    } else if (i + 2 < points.size()) {
      // The curve starts at the point before its two control points and its end. With fewer than
      // three points left it adds nothing.
      const CJXQ_BezierSegment curve{points[i - 1].position(), points[i].position(), points[i + 1].position(),
                                     points[i + 2].position()};
      box.Union(curve.GetBoundingBox());
      i += 2;
    }
  }
  return box;
}

// The tip of such a corner lies half a width out both ways, so growing the box covers it.
bool IsRightAngleAlongAxes(CJXQ_PointF before, CJXQ_PointF corner, CJXQ_PointF after) {
  if (before == corner || after == corner) return false;
  return (before.x == corner.x && after.y == corner.y) || (before.y == corner.y && after.x == corner.x);
}

void AddMiterTips(Points points, const CJXQPDF_Path::Pen& pen, CJXQ_FloatRect& box) {
  // Angles are dear, and most corners are those of rectangles or lie too deep inside to matter.
  const float reach = std::abs(pen.line_width) * (pen.miter_limit + 1) / 2;
  for (size_t i = 1; i < points.size(); ++i) {
    if (points[i].kind == pdf::PointKind::Bezier) continue;
    const CJXQ_PointF corner = points[i].position();
    // A tip is at most half a width times the limit away, and `reach` adds another half: width 2
    // and limit 10 give 11. A corner further inside cannot widen the box.
    if (corner.x - reach > box.left && corner.x + reach < box.right && corner.y - reach > box.bottom &&
        corner.y + reach < box.top) {
      continue;
    }
    const CJXQ_PointF before = points[i - 1].position();
    const CJXQ_PointF after = PointAfter(points, i);
    if (IsRightAngleAlongAxes(before, corner, after)) continue;

    // With width 2 and arms at 225 and 315 degrees the miter is 1.414 long and points straight up;
    // less the half width, 0.414 is left.
    const CJXQ_PointF tip = MiterTip(before, corner, after, pen);
    box.UpdateRect(corner.x + tip.x, corner.y + tip.y);
    box.UpdateRect(corner.x - tip.x, corner.y - tip.y);
  }
}

}  // namespace

CJXQ_FloatRect CJXQPDF_Path::GetStrokeBox(const CJXQ_Matrix* matrix,
                                          const CJXQ_StrokeStyleData* style) const {
  if (!style) return {};
  return CalcStrokeBox(matrix, {.line_width = style->line_width,
                                .miter_limit = style->miter_limit,
                                .miter_joins = style->line_join == pdf::LineJoin::Miter,
                                .grow = true});
}

CJXQ_FloatRect CJXQPDF_Path::CalcStrokeBox(const CJXQ_Matrix* matrix, const Pen& pen) const {
  const Points points = GetPoints();
  if (points.empty()) return {};

  CJXQ_FloatRect box = BoxOfCentreLine(points);
  if (pen.miter_joins && points.size() >= 3) AddMiterTips(points, pen, box);
  // Must come after the tips, from which this half width has already been taken.
  if (pen.grow) box.Inflate(pen.line_width / 2, pen.line_width / 2);
  box.Normalize();
  // The pen's width is in the path's own units, so the matrix comes last and scales it too.
  return matrix ? matrix->TransformRect(box) : box;
}
