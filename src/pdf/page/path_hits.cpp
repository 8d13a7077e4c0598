// Whether a path covers a point or meets a rectangle. Curves are halved until they are tiny; the tests
// that end the halving are written so that NaN ends it too.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "pdf/page/bezier_segment.h"
#include "pdf/page/path.h"

namespace {

// A box may never get tiny: near 100000, neighbouring floats are about 0.008 apart. This depth
// then ends the halving.
constexpr int kMaxHalvings = 32;
constexpr float kTinyForFills = 0.001f;
constexpr float kTinyForOutlines = 0.01f;
constexpr float kRelativeTolerance = 0.00001f;

bool IsTiny(const CJXQ_FloatRect& box, float size) { return box.Width() < size && box.Height() < size; }

bool AreApart(CJXQ_PointF a, CJXQ_PointF b) {
  return std::abs(a.x - b.x) >= FLT_EPSILON || std::abs(a.y - b.y) >= FLT_EPSILON;
}

// Both count how often, and which way, a ray from `point` to the left is crossed.
int CountEdgeCrossing(CJXQ_PointF from, CJXQ_PointF to, CJXQ_PointF point) {
  // Level edges count nothing. The tolerance follows the smaller height: at 100 it is 0.001, and
  // at 0 the heights must be equal.
  if (std::abs(from.y - to.y) <= kRelativeTolerance * std::min(std::abs(from.y), std::abs(to.y))) return 0;
  const bool rises = to.y >= from.y;
  const CJXQ_PointF low = rises ? from : to;
  const CJXQ_PointF high = rises ? to : from;
  // The height range is half open, so a corner shared by two rising edges counts once. An edge
  // through the point itself counts as crossed, so the left side of a rectangle is filled and the
  // right side is not.
  const bool crosses = low.y <= point.y && point.y < high.y &&
                       low.x + (high.x - low.x) / (high.y - low.y) * (point.y - low.y) <= point.x;
  return crosses ? (rises ? 1 : -1) : 0;
}

int CountBezierCrossings(const CJXQ_BezierSegment& curve, CJXQ_PointF point, int depth = 0) {
  const CJXQ_FloatRect box = curve.GetControlBox();
  if (!(box.bottom <= point.y && point.y < box.top)) return 0;
  if (depth == kMaxHalvings || IsTiny(box, kTinyForFills)) {
    // The piece stands in as an upright edge at its start. Heights are measured from the point,
    // because the tolerance for level edges is relative: at a height of 500 it would be 0.005,
    // more than a tiny piece, and the crossing would be lost.
    return CountEdgeCrossing({curve.p0.x, curve.p0.y - point.y}, {curve.p0.x, curve.p3.y - point.y},
                             {point.x, 0});
  }
  const auto [first, second] = curve.Split();
  return CountBezierCrossings(first, point, depth + 1) + CountBezierCrossings(second, point, depth + 1);
}

bool BezierCrossesHorizontal(const CJXQ_BezierSegment& curve, float y, float from, float to, int depth = 0) {
  const CJXQ_FloatRect box = curve.GetControlBox();
  if (!(box.bottom <= y && y < box.top && box.right >= from && box.left < to)) return false;
  // The box holds the control points, so an overlap proves nothing until it is tiny.
  if (depth == kMaxHalvings || IsTiny(box, kTinyForOutlines)) return true;
  return std::ranges::any_of(curve.Split(), [&](const CJXQ_BezierSegment& half) {
    return BezierCrossesHorizontal(half, y, from, to, depth + 1);
  });
}

// Swapping x and y turns the upright line into a level one; the curve is a copy, so the caller's
// stays as it was.
bool BezierCrossesVertical(CJXQ_BezierSegment curve, float x, float from, float to) {
  for (CJXQ_PointF* p : {&curve.p0, &curve.p1, &curve.p2, &curve.p3}) std::swap(p->x, p->y);
  return BezierCrossesHorizontal(curve, x, from, to);
}

bool BezierCrossesRect(const CJXQ_BezierSegment& curve, const CJXQ_FloatRect& rect) {
  return BezierCrossesHorizontal(curve, rect.top, rect.left, rect.right) ||
         BezierCrossesHorizontal(curve, rect.bottom, rect.left, rect.right) ||
         BezierCrossesVertical(curve, rect.left, rect.bottom, rect.top) ||
         BezierCrossesVertical(curve, rect.right, rect.bottom, rect.top);
}

// A segment that lies wholly inside does not cross.
bool SegmentCrossesRect(CJXQ_PointF from, CJXQ_PointF to, const CJXQ_FloatRect& rect) {
  if (rect.ContainsPoint(from.x, from.y) && rect.ContainsPoint(to.x, to.y)) return false;
  // Past this test, an end outside the columns means that the segment runs sideways, so the
  // divisions by step.x below never meet zero.
  if (std::max(from.x, to.x) < rect.left || std::min(from.x, to.x) > rect.right) return false;

  // Cut the segment to the rectangle's columns; what is left must not pass above or below it.
  const CJXQ_PointF step = to - from;
  const auto y_within_columns = [&](CJXQ_PointF end) {
    if (end.x < rect.left) return end.y + (rect.left - end.x) * step.y / step.x;
    if (end.x > rect.right) return end.y - (end.x - rect.right) * step.y / step.x;
    return end.y;
  };
  const float y0 = y_within_columns(from);
  const float y1 = y_within_columns(to);
  // From (100, 19) to (119, 0), with a rectangle that begins at x 110 and y 10, the cut leaves
  // heights 9 and 0, so the line passes below the corner.
  return std::max(y0, y1) >= rect.bottom && std::min(y0, y1) <= rect.top;
}

CJXQ_BezierSegment CurveAt(const CJXQPDF_Path& path, CJXQ_PointF start, int index,
                           const CJXQ_Matrix* matrix) {
  return {start, path.GetPoint(index, matrix).position(), path.GetPoint(index + 1, matrix).position(),
          path.GetPoint(index + 2, matrix).position()};
}

// Hands every line and curve to its function, and the line that closes each figure left open.
template <class OnLine, class OnCurve>
void WalkOutline(const CJXQPDF_Path& path, const CJXQ_Matrix* matrix, OnLine on_line, OnCurve on_curve) {
  CJXQ_PointF start;
  CJXQ_PointF current;
  for (int i = 0; i < std::ssize(path.GetPoints()); ++i) {
    CJXQ_PathPoint point = path.GetPoint(i, matrix);
    switch (point.kind) {
      case pdf::PointKind::Move:
        // A figure left open is closed here, before its start is forgotten; for the last figure
        // the line after the loop does it.
        if (AreApart(current, start)) on_line(current, start);
        start = point.position();
        break;
      case pdf::PointKind::Line:
        on_line(current, point.position());
        break;
      case pdf::PointKind::Bezier:
        on_curve(CurveAt(path, current, i, matrix));
        // Steps onto the curve's end point, whose close flag is the one read below.
        i += 2;
        point = path.GetPoint(i, matrix);
        break;
    }
    current = point.position();
    // The exchange leaves the current point at the start, so that the next Move does not close the
    // figure again.
    if (point.close && AreApart(current, start)) on_line(std::exchange(current, start), start);
  }
  if (AreApart(current, start)) on_line(current, start);
}

}  // namespace

bool CJXQPDF_Path::PointInFill(CJXQ_PointF point, pdf::FillRule rule, const CJXQ_Matrix* matrix) const {
  int crossings = 0;
  WalkOutline(
      *this, matrix,
      [&](CJXQ_PointF from, CJXQ_PointF to) { crossings += CountEdgeCrossing(from, to, point); },
      [&](const CJXQ_BezierSegment& curve) { crossings += CountBezierCrossings(curve, point); });
  // Two nested rectangles drawn the same way count 2, filled by winding but not by even-odd; drawn
  // opposite ways they count 0.
  return rule == pdf::FillRule::EvenOdd ? crossings % 2 != 0 : crossings != 0;
}

bool CJXQPDF_Path::OutlineIntersectsRect(const CJXQ_FloatRect& rect, const CJXQ_Matrix* matrix) const {
  bool crosses = false;
  WalkOutline(
      *this, matrix,
      [&](CJXQ_PointF from, CJXQ_PointF to) { crosses = crosses || SegmentCrossesRect(from, to, rect); },
      [&](const CJXQ_BezierSegment& curve) { crosses = crosses || BezierCrossesRect(curve, rect); });
  return crosses;
}

bool CJXQPDF_Path::IntersectsRect(const CJXQ_FloatRect& rect, pdf::FillRule rule,
                                  const CJXQ_Matrix* matrix) const {
  if (rect.IsEmpty()) return false;
  for (int i = 0; i < std::ssize(GetPoints()); ++i) {
    const CJXQ_PathPoint point = GetPoint(i, matrix);
    // A figure that starts outside must cross an edge to get in, so only starts need a look.
    // Control points are left out, as they may lie off the curve.
    const bool starts_figure = i == 0 || point.kind == pdf::PointKind::Move;
    if (starts_figure && rect.ContainsPoint(point.x, point.y)) return true;
  }
  // With no edge crossed the rectangle is wholly filled or wholly bare, so its centre speaks for
  // all of it.
  return OutlineIntersectsRect(rect, matrix) || PointInFill(rect.Center(), rule, matrix);
}
