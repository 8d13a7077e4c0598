/*
 * Places the handles around a box, finds the one under the pointer and turns pointer travel into a
 * matrix. A press goes through HitTestHandles, whose answer is then passed to StepOfHandle for the
 * moves that follow. Nothing is kept between calls: the caller holds the handle and the last
 * point, and multiplies each step onto the object's matrix. Boxes are expected normalized and in
 * page space.
 */
#include "editors/page_objects/shape_handles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "pdf/annot/appearance/arcs.h"

namespace pdf {
namespace {

constexpr float kRotationHandleDistance = 15;
constexpr float kSmallestSide = 0.01f;  // a flatter shape could not be made larger again

// How much longer a side gets. One without extent keeps its scale.
float ScaleOfSide(float side, float growth) {
  // The new side never falls below the smallest one, so dragging past the opposite edge cannot
  // mirror the shape. A side of 50 grown by 25 gives 1.5; grown by -80 it gives 0.01 / 50 =
  // 0.0002.
  return side < kSmallestSide ? 1 : std::max(side + growth, kSmallestSide) / side;
}

CJXQ_Matrix TurnAbout(CJXQ_PointF centre, CJXQ_PointF from, CJXQ_PointF to) {
  const CJXQ_PointF u = from - centre, v = to - centre;
  // With either point practically on the centre there is no direction to measure, so no turn is
  // made.
  if (std::hypot(u.x, u.y) * std::hypot(v.x, v.y) < 0.0001f) return {};
  CJXQ_Matrix turn{1, 0, 0, 1, -centre.x, -centre.y};
  // Cross and dot product give the signed angle from u to v. For u = (10, 0) and v = (0, 10) they
  // are 100 and 0, a quarter turn.
  turn.Rotate(std::atan2(u.x * v.y - u.y * v.x, u.x * v.x + u.y * v.y));
  turn.Translate(centre.x, centre.y);
  return turn;
}

}  // namespace

CJXQ_PointF GetRotationHandlePoint(const CJXQ_FloatRect& box, float angle) {
  const CJXQ_PointF centre = box.Center();
  const float diagonal = std::hypot(box.Width(), box.Height());
  CJXQ_Matrix turn{1, 0, 0, 1, -centre.x, -centre.y};
  turn.Rotate(angle);
  turn.Translate(centre.x, centre.y);
  // The full diagonal is longer than the way from the centre to a corner, so this line leaves the
  // box at whatever angle.
  const CJXQ_PointF far = turn.Transform({centre.x, centre.y + diagonal});
  const std::array<CJXQ_PointF, 4> corners = CJXQ_Quad::FromRect(box).corners;
  float distance = 0;
  for (int side = 0; side < 4 && distance <= 0; ++side) {
    if (const auto crossing = SegmentIntersection(centre, far, corners[side], corners[(side + 1) % 4]))
      distance = crossing->distance;
  }
  // With a box 40 wide and 20 high, the upright handle is 10 + 15 = 25 from the centre; after a
  // quarter turn it is 20 + 15 = 35.
  return turn.Transform({centre.x, centre.y + distance + kRotationHandleDistance});
}

CJXQ_PointF GetRotationHandlePoint(const CJXQ_FloatRect& box, const CJXQ_Matrix& matrix) {
  // The direction of the object's x axis. A matrix with a = -1 and b = 0 gives half a turn, and
  // the handle hangs below the box.
  const float angle = std::atan2(matrix.b, matrix.a);
  if (std::abs(angle) > 0.0001f) return GetRotationHandlePoint(box, angle);
  return {box.Center().x, box.top + kRotationHandleDistance};
}

ShapeHandle HitTestHandles(const CJXQ_FloatRect& box, const CJXQ_Matrix& matrix, CJXQ_PointF point) {
  constexpr float kReach = 3;  // half the square, and a little more
  constexpr float kRotationReach = 7;
  const CJXQ_PointF middle = box.Center();
  // The index is cast to ShapeHandle, so this order must match the enum. On a small box where
  // reaches overlap, the first match wins: corners before sides, squares before the rotation
  // handle.
  const CJXQ_PointF handles[] = {{box.left, box.top},  {box.left, box.bottom}, {box.right, box.bottom},
                                 {box.right, box.top}, {middle.x, box.top},    {middle.x, box.bottom},
                                 {box.left, middle.y}, {box.right, middle.y}};
  for (int i = 0; i < static_cast<int>(std::size(handles)); ++i) {
    const CJXQ_PointF away = point - handles[i];
    if (std::abs(away.x) <= kReach && std::abs(away.y) <= kReach) return static_cast<ShapeHandle>(i);
  }
  const CJXQ_PointF from_rotation = point - GetRotationHandlePoint(box, matrix);
  if (std::hypot(from_rotation.x, from_rotation.y) <= kRotationReach) return ShapeHandle::Rotation;
  CJXQ_FloatRect inside = box;
  inside.Inflate(1, 1);
  return inside.ContainsPoint(point.x, point.y) ? ShapeHandle::Inside : ShapeHandle::None;
}

CJXQ_Matrix StepOfHandle(ShapeHandle handle, const CJXQ_FloatRect& box, CJXQ_PointF from, CJXQ_PointF to) {
  const CJXQ_PointF travel = to - from;
  if (handle == ShapeHandle::None) return {};
  if (handle == ShapeHandle::Inside) return {1, 0, 0, 1, travel.x, travel.y};
  if (handle == ShapeHandle::Rotation) return TurnAbout(box.Center(), from, to);

  using enum ShapeHandle;
  const bool left = handle == LeftTop || handle == LeftBottom || handle == Left;
  const bool right = handle == RightTop || handle == RightBottom || handle == Right;
  const bool top = handle == LeftTop || handle == RightTop || handle == Top;
  const bool bottom = handle == LeftBottom || handle == RightBottom || handle == Bottom;
  // The opposite edge or corner stays put. For a side handle the other axis has scale 1, so its
  // anchor makes no difference.
  const CJXQ_PointF anchor{left ? box.right : box.left, bottom ? box.top : box.bottom};
  CJXQ_Matrix step{1, 0, 0, 1, -anchor.x, -anchor.y};
  // Travel away from the anchor is growth, hence the minus for left and bottom. With a box from 0
  // to 100 and Right moved by 20, x is scaled by 1.2 about 0 and y is kept.
  step.Scale(left || right ? ScaleOfSide(box.Width(), left ? -travel.x : travel.x) : 1,
             top || bottom ? ScaleOfSide(box.Height(), bottom ? -travel.y : travel.y) : 1);
  step.Translate(anchor.x, anchor.y);
  return step;
}

}  // namespace pdf
