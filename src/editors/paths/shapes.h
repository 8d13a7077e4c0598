#pragma once

// Lines, rectangles and ellipses as points, for new paths and for clips.

#include <optional>
#include <vector>

#include "base/geometry.h"
#include "graphics/raster/path_data.h"

namespace editors {

enum class Shape { Line, Rectangle, Ellipse };

struct ShapeSpec {
  std::vector<CJXQ_PointF> points;  // both ends, or two opposite corners
  CJXQ_PointF centre;               // of a circle
  float radius = 0;                 // of a circle, or of a rectangle's corners
};

// How the control points of a round corner lie: new paths are rounder at their corners than clips.
enum class Corner { OfPath, OfClip };

// Nothing for a shape without extent, or with more or fewer points than it needs.
std::optional<std::vector<CJXQ_PathPoint>> BuildShape(Shape shape, const ShapeSpec& spec, Corner corner);

// The first point within reach, which shrinks with the scale. `to_page` leads from the points to the page.
std::optional<int> HitPathPoint(std::span<const CJXQ_PathPoint> points, const CJXQ_Matrix& to_page,
                                CJXQ_PointF point, float scale);

}  // namespace editors
