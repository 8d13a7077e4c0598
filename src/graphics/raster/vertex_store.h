#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "graphics/raster/fwd.h"

// A path as straight lines only. Its coordinates are finite and bounded, whatever the path held.
class CJXQ_VertexStore {
 public:
  struct Polyline {
    std::span<const CJXQ_PointF> points;  // never empty; no point repeats the one before it
    bool closed;
    bool is_dot;  // the only point is that of lines or curves without length
  };

  void Clear();
  void AddPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix);
  // Returns whether AddPath has left out points, because there were too many.
  bool HasLostPoints() const { return has_lost_points_; }

  void StartPolyline(CJXQ_PointF point);
  void AddVertex(CJXQ_PointF point);
  void ClosePolygon();

  size_t vertex_count() const { return points_.size(); }
  size_t polyline_count() const { return figures_.size(); }
  Polyline polyline(size_t index) const;

 private:
  struct Figure {
    size_t start;
    bool closed;
    bool has_lines = false;
  };

  void AddCurve(CJXQ_PointF control1, CJXQ_PointF control2, CJXQ_PointF end);
  CJXQ_PointF CurrentPoint() const;

  std::vector<CJXQ_PointF> points_;
  std::vector<Figure> figures_;
  bool has_lost_points_ = false;
};

// Adds every polyline as a polygon.
void FeedScanConverter(CJXQ_ScanConverter& converter, const CJXQ_VertexStore& store);
