/*
 * Makes paths from rectangles and reads points and rectangles back; a null handle yields no
 * points, so GetPoint's range check turns down every index on it.
 */
#include "pdf/page/path.h"

CJXQPDF_Path CJXQPDF_Path::FromRect(const CJXQ_FloatRect& rect) {
  CJXQPDF_Path path;
  path.Emplace().AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  return path;
}

std::span<const CJXQ_PathPoint> CJXQPDF_Path::GetPoints() const {
  if (IsNull()) return {};
  return Get()->points();
}

CJXQ_PathPoint CJXQPDF_Path::GetPoint(int index, const CJXQ_Matrix* matrix) const {
  const std::span<const CJXQ_PathPoint> points = GetPoints();
  if (index < 0 || index >= std::ssize(points)) return {-1, -1};
  CJXQ_PathPoint point = points[index];
  if (matrix) matrix->TransformPoint(point.x, point.y);
  return point;
}

std::optional<CJXQ_FloatRect> CJXQPDF_Path::AsRect() const {
  if (IsNull() || !Get()->IsRect()) return std::nullopt;
  const std::span<const CJXQ_PathPoint> corners = GetPoints();
  // Points 0 and 2 lie diagonally across, so they alone fix the rectangle; normalising sorts its
  // sides whichever way it was drawn.
  return CJXQ_FloatRect::FromCorners(corners[0].x, corners[0].y, corners[2].x, corners[2].y).Normalized();
}
