/*
 * Builds and changes lists of path points, and recognises rectangles and outlines that enclose
 * nothing. The shape tests compare coordinates exactly, without tolerance. Both rectangle tests
 * begin with HasFourCorners and then check the sides, one as they stand and the other mostly after
 * the matrix. GetZeroAreaPath tries three recognisers from the most special to the most general,
 * and the first that answers wins.
 */
#include "graphics/raster/path_data.h"

#include <algorithm>
#include <cmath>

using pdf::PointKind;

namespace {

using Points = std::span<const CJXQ_PathPoint>;

bool Coincide(const CJXQ_PathPoint& first, const CJXQ_PathPoint& second) {
  return first.position() == second.position();
}

bool ShareAnAxis(CJXQ_PointF first, CJXQ_PointF second) { return first.x == second.x || first.y == second.y; }

// Any two opposite corners will do in either order, since the result is normalized.
CJXQ_FloatRect Spanned(CJXQ_PointF first, CJXQ_PointF second) {
  return CJXQ_FloatRect::FromCorners(first.x, first.y, second.x, second.y).Normalized();
}

// The outline may leave out its last side or return to its first point. If the second and fourth
// corners coincide, it folds back on itself and has no area. The kinds of the points are left to
// the callers.
bool HasFourCorners(Points points) {
  return (points.size() == 4 || (points.size() == 5 && Coincide(points[0], points[4]))) &&
         !Coincide(points[1], points[3]);
}

void AddLine(CJXQ_PathData& path, CJXQ_PointF from, CJXQ_PointF to) {
  path.MoveTo(from.x, from.y);
  path.LineTo(to.x, to.y);
}

// A line there and back again.
std::optional<pdf::ZeroAreaPath> LoneLine(Points points, const CJXQ_Matrix* matrix, bool adjust) {
  if (points.size() != 3 || points[0].kind != PointKind::Move || points[1].kind != PointKind::Line ||
      points[2].kind != PointKind::Line || !Coincide(points[0], points[2])) {
    return std::nullopt;
  }
  const auto place = [&](CJXQ_PointF point) {
    if (!adjust) return point;
    if (matrix) point = matrix->Transform(point);
    // Puts the point in the middle of its pixel, so that 10.7 becomes 10.5.
    return CJXQ_PointF{std::trunc(point.x) + 0.5f, std::trunc(point.y) + 0.5f};
  };
  pdf::ZeroAreaPath result;
  // Only a slanted line is marked thin, judged in the path's own coordinates before any matrix.
  result.thin = !ShareAnAxis(points[0].position(), points[1].position());
  // Without `adjust` the matrix is left alone, and the caller still has to apply it.
  result.in_device_space = adjust && matrix;
  AddLine(result.lines, place(points[0].position()), place(points[1].position()));
  return result;
}

// A, B, C, B, A.
std::optional<pdf::ZeroAreaPath> RetracedPolyline(Points points) {
  if (points.size() <= 3 || points.size() % 2 == 0) return std::nullopt;
  // The middle point is where the way back begins, so there must be an odd number of points. With
  // A, B, C, B, A the turn is 2: the first round compares the two Bs and adds C to B, the second
  // compares the two As and adds B to A.
  const size_t turn = points.size() / 2;
  pdf::ZeroAreaPath result;
  result.thin = true;
  for (size_t i = 1; i <= turn; ++i) {
    const CJXQ_PathPoint &out = points[turn - i], &back = points[turn + i];
    if (!Coincide(out, back) || out.kind == PointKind::Bezier || back.kind == PointKind::Bezier)
      return std::nullopt;
    AddLine(result.lines, points[turn - i + 1].position(), out.position());
  }
  return result;
}

// Where the outline turns back on itself along an axis.
void AddSpike(CJXQ_PathData& lines, CJXQ_PointF before, CJXQ_PointF tip, CJXQ_PointF after) {
  // Both differences point at the tip, so their product is positive just when both neighbours lie
  // on the same side of it. For (10, 0), (10, 30), (10, 10) it is 30 * 20, a spike; for (10, 0),
  // (10, 5), (10, 10) it is 5 * -5, a line that simply goes on.
  const CJXQ_PointF in = tip - before, out = tip - after;
  const bool vertical = in.x == 0 && out.x == 0 && in.y * out.y > 0;
  const bool horizontal = in.y == 0 && out.y == 0 && in.x * out.x > 0;
  if (!vertical && !horizontal) return;
  AddLine(lines, std::abs(out.x + out.y) <= std::abs(in.x + in.y) ? tip : before, after);
}

std::optional<pdf::ZeroAreaPath> Spikes(Points points) {
  pdf::ZeroAreaPath result;
  result.thin = points.size() > 3;
  size_t figure_start = 0;
  for (size_t i = 1; i < points.size(); ++i) {
    if (points[i].kind == PointKind::Move) figure_start = i;
    const CJXQ_PathPoint& before = points[i - 1];
    const CJXQ_PathPoint& after = points[i + 1 < points.size() ? i + 1 : figure_start];
    // Only a corner between two lines can be a spike. A Move in either place means that the figure
    // begins or ends here.
    if (points[i].kind != PointKind::Line || after.kind != PointKind::Line) continue;
    AddSpike(result.lines, before.position(), points[i].position(), after.position());
    // A figure that is just a line there and back counts even if it is slanted, which AddSpike
    // passes over.
    if (before.kind == PointKind::Move && after.close && Coincide(before, after)) {
      AddLine(result.lines, before.position(), points[i].position());
      result.thin = true;
    }
  }
  if (result.lines.empty()) return std::nullopt;
  return result;
}

}  // namespace

void AppendBezierPoints(std::vector<CJXQ_PathPoint>& points, float x1, float y1, float x2, float y2) {
  points.insert(points.end(),
                {{x1, y1, PointKind::Bezier}, {x2, y2, PointKind::Bezier}, {x2, y2, PointKind::Bezier}});
}

void CJXQ_PathData::CurveTo(float x1, float y1, float x2, float y2, float x3, float y3) {
  points_.insert(points_.end(),
                 {{x1, y1, PointKind::Bezier}, {x2, y2, PointKind::Bezier}, {x3, y3, PointKind::Bezier}});
}

void CJXQ_PathData::CloseFigure() {
  if (!points_.empty()) points_.back().close = true;
}

// The fifth point repeats the first and carries the mark, so the outline is closed in both ways
// that IsRect accepts.
void CJXQ_PathData::AppendRect(float x0, float y0, float x1, float y1) {
  points_.insert(points_.end(), {{x0, y0, PointKind::Move},
                                 {x0, y1, PointKind::Line},
                                 {x1, y1, PointKind::Line},
                                 {x1, y0, PointKind::Line},
                                 {x0, y0, PointKind::Line, true}});
}

void CJXQ_PathData::Append(const CJXQ_PathData& other, const CJXQ_Matrix* matrix) {
  // The count is taken before the resize, which would double it if both paths are one. For the
  // same reason the loop uses indices: the resize may move the points.
  const size_t start = size(), count = other.size();  // `other` may be this path
  points_.resize(start + count);
  for (size_t i = 0; i < count; ++i) {
    CJXQ_PathPoint& point = points_[start + i] = other.points_[i];
    if (matrix) matrix->TransformPoint(point.x, point.y);
  }
}

void CJXQ_PathData::Transform(const CJXQ_Matrix& matrix) {
  for (CJXQ_PathPoint& point : points_) matrix.TransformPoint(point.x, point.y);
}

// Four points need the closing mark here; five are closed by returning to the start.
bool CJXQ_PathData::IsRect() const {
  if (!HasFourCorners(points_) || Coincide(points_[0], points_[2])) return false;
  for (size_t i = 1; i < 4; ++i) {
    if (points_[i].kind != PointKind::Line ||
        !ShareAnAxis(points_[i].position(), points_[i - 1].position())) {
      return false;
    }
  }
  return ShareAnAxis(points_[3].position(), points_[0].position()) && (size() == 5 || points_[3].close);
}

// Null is stricter than an identity matrix: four points without a closing mark are refused by
// IsRect but accepted below, as long as the side left out runs along an axis.
std::optional<CJXQ_FloatRect> CJXQ_PathData::IsRectTransformed(const CJXQ_Matrix* matrix) const {
  if (!matrix)
    return IsRect() ? std::optional(Spanned(points_[0].position(), points_[2].position())) : std::nullopt;
  if (!HasFourCorners(points_)) return std::nullopt;
  if (size() == 4 && !ShareAnAxis(points_[3].position(), points_[0].position())) return std::nullopt;

  // HasFourCorners has let through only four or five points, so the array is large enough.
  std::array<CJXQ_PointF, 5> corners;
  for (size_t i = 0; i < size(); ++i) {
    corners[i] = matrix->Transform(points_[i].position());
    if (i > 0 && (points_[i].kind != PointKind::Line || !ShareAnAxis(corners[i], corners[i - 1])))
      return std::nullopt;
  }
  return Spanned(corners[0], corners[2]);
}

// LoneLine must go first, because Spikes would also find an upright or level line there and back
// but would not put it on pixel centres. Only LoneLine uses the matrix; the other two answer in
// the path's own coordinates.
std::optional<pdf::ZeroAreaPath> CJXQ_PathData::GetZeroAreaPath(const CJXQ_Matrix* matrix,
                                                                bool adjust) const {
  if (size() < 3) return std::nullopt;
  if (auto line = LoneLine(points_, matrix, adjust)) return line;
  if (auto polyline = RetracedPolyline(points_)) return polyline;
  return Spikes(points_);
}
