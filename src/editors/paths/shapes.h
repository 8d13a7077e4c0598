#pragma once

// Builds the points of lines, rectangles and ellipses for new paths and clip paths.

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

// Which control points round corners have. Those of new paths are rounder than those of clip paths.
enum class Corner { OfPath, OfClip };

// Returns nothing for a shape without extent, or with a wrong number of points.
std::optional<std::vector<CJXQ_PathPoint>> BuildShape(Shape shape, const ShapeSpec& spec, Corner corner);

// Returns whether the application lets users drag single points.
bool IsPointEditingOn();
// Returns the index of the first point that lies near `point` on the screen. `to_page` maps the points to the
// page.
std::optional<int> HitPathPoint(std::span<const CJXQ_PathPoint> points, const CJXQ_Matrix& to_page,
                                CJXQ_PointF point, float scale);

}  // namespace editors
