/*
 * Flattens paths into one shared array of points, in which each figure records only where it
 * starts; it ends where the next begins. AddPath transforms and bounds each point, then goes
 * through the same calls that build polylines by hand. These drop repeated points and restart
 * after a closed figure, so that later stages meet no line without length. FeedScanConverter hands
 * the result over to be filled.
 */
#include "graphics/raster/vertex_store.h"

#include <algorithm>
#include <cmath>

#include "base/limits.h"
#include "graphics/raster/curve_flattener.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/scan_converter.h"

using pdf::PointKind;

namespace {

float Bounded(float value) {
  constexpr float kBound = base::limits::kMaxPathCoordinate;
  if (std::abs(value) <= kBound) [[likely]]
    return value;
  // Infinities end at the bound. NaN fails all three comparisons and becomes 0.
  return value > 0 ? kBound : value < 0 ? -kBound : 0;
}

// A figure of one line without length, which is meant to be seen.
bool IsDot(std::span<const CJXQ_PathPoint> points, size_t index) {
  return index > 0 && points[index - 1].kind == PointKind::Move &&
         points[index - 1].position() == points[index].position() &&
         (index + 1 == points.size() || points[index + 1].kind == PointKind::Move);
}

}  // namespace

void CJXQ_VertexStore::Clear() {
  points_.clear();
  figures_.clear();
  has_lost_points_ = false;
}

void CJXQ_VertexStore::AddPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix) {
  const std::span<const CJXQ_PathPoint> points = path.points();
  const auto place = [&](size_t index) {
    const CJXQ_PointF point = matrix ? matrix->Transform(points[index].position()) : points[index].position();
    return CJXQ_PointF{Bounded(point.x), Bounded(point.y)};
  };
  for (size_t i = 0; i < points.size(); ++i) {
    // The count is that of the whole store, over all paths since Clear. It is checked before each
    // line or curve, so the last curve may go past the limit.
    if (points_.size() >= base::limits::kMaxPathVertices) {
      has_lost_points_ = true;
      return;
    }
    if (i == 0 || points[i].kind == PointKind::Move) {
      StartPolyline(place(i));
    } else if (points[i].kind == PointKind::Line) {
      // AddVertex would drop the repeated point, so the line is made one unit long, measured after
      // the matrix.
      AddVertex(IsDot(points, i) ? place(i) + CJXQ_PointF{1, 0} : place(i));
    } else if (i + 2 < points.size()) {
      AddCurve(place(i), place(i + 1), place(i + 2));
      // A curve takes three entries. The index now stands on its end point, whose close flag is
      // the one read below.
      i += 2;
    } else {
      return;
    }
    if (points[i].kind != PointKind::Move) figures_.back().has_lines = true;
    if (points[i].close) ClosePolygon();
  }
}

void CJXQ_VertexStore::StartPolyline(CJXQ_PointF point) {
  figures_.push_back({points_.size(), false});
  points_.push_back(point);
}

void CJXQ_VertexStore::AddVertex(CJXQ_PointF point) {
  if (figures_.empty()) return StartPolyline(point);
  // After closing, drawing goes on from the start of the closed figure, which becomes the first
  // point of a new one.
  if (figures_.back().closed) StartPolyline(CurrentPoint());
  if (point != points_.back()) points_.push_back(point);
}

void CJXQ_VertexStore::ClosePolygon() {
  if (figures_.empty() || figures_.back().closed) return;
  Figure& figure = figures_.back();
  figure.closed = true;
  // The closing line is implied, so a last point equal to the first would give it no length. A
  // lone point stays, as no figure may be empty.
  if (points_.size() - figure.start > 1 && points_.back() == points_[figure.start]) points_.pop_back();
}

CJXQ_VertexStore::Polyline CJXQ_VertexStore::polyline(size_t index) const {
  const size_t start = figures_[index].start;
  const size_t end = index + 1 < figures_.size() ? figures_[index + 1].start : points_.size();
  // A figure that was only moved to also has one point, but no lines, and is no dot. The span
  // points into the store, so adding points may invalidate it.
  return {std::span(points_).subspan(start, end - start), figures_[index].closed,
          end - start == 1 && figures_[index].has_lines};
}

void CJXQ_VertexStore::AddCurve(CJXQ_PointF control1, CJXQ_PointF control2, CJXQ_PointF end) {
  CJXQ_CurveFlattener::Flatten({CurrentPoint(), control1, control2, end},
                               [this](CJXQ_PointF point) { AddVertex(point); });
}

CJXQ_PointF CJXQ_VertexStore::CurrentPoint() const {
  return figures_.back().closed ? points_[figures_.back().start] : points_.back();
}

void FeedScanConverter(CJXQ_ScanConverter& converter, const CJXQ_VertexStore& store) {
  for (size_t i = 0; i < store.polyline_count() && !converter.IsFull(); ++i) {
    for (const CJXQ_PointF point : store.polyline(i).points) converter.AddVertex(point);
    // Filling treats open figures as closed.
    converter.ClosePolygon();
  }
}
