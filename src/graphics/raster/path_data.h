#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "base/geometry.h"
#include "graphics/raster/fwd.h"

namespace pdf {

// A curve is three Bezier points in a row: two control points and its end.
enum class PointKind : uint8_t { Line = 2, Bezier = 4, Move = 6 };

struct ZeroAreaPath;

}  // namespace pdf

struct CJXQ_PathPoint {
  CJXQ_PointF position() const { return {x, y}; }
  bool operator==(const CJXQ_PathPoint&) const = default;

  float x = 0;
  float y = 0;
  pdf::PointKind kind = pdf::PointKind::Move;
  bool close = false;  // the figure is closed after this point
};

// Appends a curve to (x2, y2) whose second control point lies on its end.
void AppendBezierPoints(std::vector<CJXQ_PathPoint>& points, float x1, float y1, float x2, float y2);

// The geometry of everything that is filled, stroked or clipped to: figures of lines and curves.
// Wherever a matrix is passed by pointer, null stands for the identity.
class CJXQ_PathData {
 public:
  CJXQ_PathData() = default;
  explicit CJXQ_PathData(std::vector<CJXQ_PathPoint> points) : points_(std::move(points)) {}
  bool operator==(const CJXQ_PathData&) const = default;

  std::span<const CJXQ_PathPoint> points() const { return points_; }
  std::vector<CJXQ_PathPoint>& mutable_points() { return points_; }
  size_t size() const { return points_.size(); }
  bool empty() const { return points_.empty(); }
  const CJXQ_PathPoint& GetPoint(size_t index) const { return points_.at(index); }

  void AppendPoint(const CJXQ_PathPoint& point) { points_.push_back(point); }
  void MoveTo(float x, float y) { points_.push_back({x, y, pdf::PointKind::Move}); }
  void LineTo(float x, float y) { points_.push_back({x, y, pdf::PointKind::Line}); }
  void CurveTo(float x1, float y1, float x2, float y2, float x3, float y3);
  void CloseFigure();  // marks the last point; adds none
  void AppendRect(float x0, float y0, float x1, float y1);
  void Append(const CJXQ_PathData& other, const CJXQ_Matrix* matrix = nullptr);
  void Transform(const CJXQ_Matrix& matrix);
  void Clear() { points_.clear(); }

  // The box of all points, control points included; all zeros for an empty path.
  CJXQ_FloatRect GetBoundingBox() const;
  // A generous box around the stroke, caps and miters included.
  CJXQ_FloatRect GetStrokeBoundingBox(float line_width, float miter_limit) const;
  // The box of the points where figures and curves start and end, grown by `width`; all zeros for an empty
  // path. Corners between straight lines do not count.
  CJXQ_FloatRect GetEndpointBoundingBox(float width) const;

  bool IsRect() const;
  // The rectangle that the path becomes under the matrix, if its sides then run along the axes.
  std::optional<CJXQ_FloatRect> IsRectTransformed(const CJXQ_Matrix* matrix) const;

  // The lines to stroke where a fill would enclose nothing. `adjust` puts a lone line on pixel centres.
  std::optional<pdf::ZeroAreaPath> GetZeroAreaPath(const CJXQ_Matrix* matrix, bool adjust) const;

 private:
  std::vector<CJXQ_PathPoint> points_;
};

namespace pdf {

struct ZeroAreaPath {
  CJXQ_PathData lines;
  bool thin = false;             // to be drawn fainter than the fill
  bool in_device_space = false;  // the matrix has been applied
};

}  // namespace pdf
