/*
 * Collects the straight, axis-parallel pieces of a path as flat rectangles; the path's own matrix
 * applies before `from_user`, so the thresholds count in the target space.
 */
#include "pdf/page/path_edges.h"

#include <algorithm>

namespace pdf {

PathEdges EdgesOf(const CJXQPDF_PathObject& path, const CJXQ_Matrix& from_user) {
  constexpr float kFlat = 0.5f, kLeastLength = 2;
  const CJXQ_Matrix matrix = path.matrix * from_user;
  PathEdges edges;
  const auto add = [&](CJXQ_PointF a, CJXQ_PointF b) {
    CJXQ_FloatRect edge = CJXQ_FloatRect{a.x, b.x, a.y, b.y}.Normalized();
    const float width = edge.Width(), height = edge.Height();
    // A piece 30 long that rises 0.4 passes and is laid flat at 0.2; one that rises 0.6, or is
    // under 2 long, is dropped.
    if (std::min(width, height) > kFlat || std::max(width, height) < kLeastLength) return;
    const CJXQ_PointF middle = edge.Center();
    width > height ? edge.bottom = edge.top = middle.y : edge.left = edge.right = middle.x;
    edges.push_back(edge);
  };
  CJXQ_PointF start, last;
  for (const CJXQ_PathPoint& point : path.path.GetPoints()) {
    const CJXQ_PointF here = matrix.Transform(point.position());
    if (point.kind == PointKind::Move) start = here;
    // Curves give no edge, but their points still move `last` along.
    if (point.kind == PointKind::Line) add(last, here);
    if (point.close) add(here, start);
    last = here;
  }
  return edges;
}

}  // namespace pdf
