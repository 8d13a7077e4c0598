#pragma once

// The handles around a path or shading, and how the object follows them.

#include "base/geometry.h"

namespace pdf {

enum class ShapeHandle {
  None = -1,
  LeftTop,
  LeftBottom,
  RightBottom,
  RightTop,
  Top,
  Bottom,
  Left,
  Right,
  Rotation,
  Inside,
};

// `angle` is that of the object on the page, in radians.
CJXQ_PointF GetRotationHandlePoint(const CJXQ_FloatRect& box, float angle);
// `matrix` is the object's own.
CJXQ_PointF GetRotationHandlePoint(const CJXQ_FloatRect& box, const CJXQ_Matrix& matrix);
ShapeHandle HitTestHandles(const CJXQ_FloatRect& box, const CJXQ_Matrix& matrix, CJXQ_PointF point);

// Returns what the object, whose box is `box`, goes through while the pointer travels between the points.
CJXQ_Matrix StepOfHandle(ShapeHandle handle, const CJXQ_FloatRect& box, CJXQ_PointF from, CJXQ_PointF to);

}  // namespace pdf
