// The boxes around a path.

#include <cmath>

#include "graphics/raster/path_data.h"

using pdf::PointKind;

namespace {

// The minima start high and the maxima low, so the first point added replaces all four, provided
// that it lies within 100000 of zero.
constexpr CJXQ_FloatRect kNothingYet = {100000, -100000, 100000, -100000};
// A segment that moves less than this in x counts as vertical, and slopes that differ by less as parallel.
constexpr float kNearlyZero = 0.05f;

// The two outer corners of a square cap at `end`.
void AddCap(CJXQ_FloatRect& box, CJXQ_PointF from, CJXQ_PointF end, float width) {
  const CJXQ_PointF run = end - from;
  const float length = std::hypot(run.x, run.y);
  // A segment without length has no direction, and dividing by it would fail, so the box takes a
  // square around the point.
  if (length == 0) {
    box.UpdateRect(end.x + width, end.y + width);
    box.UpdateRect(end.x - width, end.y - width);
    return;
  }
  // This is the segment's direction made `width` long; adding it and its two perpendiculars gives
  // the corners. From (0, 0) to (10, 0) with width 2 it is (2, 0), and the corners are (12, 2) and
  // (12, -2).
  const float along_x = run.x / length * width, along_y = run.y / length * width;
  box.UpdateRect(end.x + along_x - along_y, end.y + along_y + along_x);
  box.UpdateRect(end.x + along_x + along_y, end.y + along_y - along_x);
}

// The edge of a stroke that lies on the outside of a join: y = slope * x + intercept.
struct OuterEdge {
  // Neither run may be vertical, because the slope divides by run.x. AddJoin builds an edge only
  // from segments that move at least kNearlyZero in x.
  OuterEdge(CJXQ_PointF joint, CJXQ_PointF far_end, CJXQ_PointF inside, float width) {
    const CJXQ_PointF run = far_end - joint;
    slope = run.y / run.x;
    intercept = joint.y - slope * joint.x;
    // Moving a slanted line sideways by `width` moves it further along y. For a run of (30, 40),
    // 50 long, and width 5 the shift is 50 * 5 / 30, about 8.33.
    const float shift = std::abs(std::hypot(run.x, run.y) * width / run.x);
    // `inside` is the joint's other neighbour. If the line passes below or through it, the outside
    // of the join is below too, and the edge moves down.
    intercept += At(inside.x) <= inside.y ? -shift : shift;
  }
  float At(float x) const { return slope * x + intercept; }

  float slope, intercept;
};

// The tip of the miter at `joint`.
void AddJoin(CJXQ_FloatRect& box, CJXQ_PointF before, CJXQ_PointF joint, CJXQ_PointF after, float width) {
  const bool first_vertical = std::abs(before.x - joint.x) < kNearlyZero;
  const bool second_vertical = std::abs(joint.x - after.x) < kNearlyZero;
  if (first_vertical && second_vertical) {
    const float y = joint.y > before.y ? joint.y + width : joint.y - width;
    box.UpdateRect(joint.x + width, y);
    box.UpdateRect(joint.x - width, y);
    return;
  }
  if (first_vertical || second_vertical) {
    const CJXQ_PointF upright = first_vertical ? before : after, slanted = first_vertical ? after : before;
    // The upright segment's outer edge is the vertical line at x, on the side away from the
    // slanted one. The tip is where the slanted segment's outer edge meets it.
    const float x = upright.x <= slanted.x ? upright.x - width : upright.x + width;
    box.UpdateRect(x, OuterEdge(joint, slanted, upright, width).At(x));
    return;
  }
  const OuterEdge first(joint, before, after, width), second(joint, after, before, width);
  // Nearly parallel edges meet very far away or not at all, and the division below would blow up.
  // A path that goes on is treated as if it ended at `after`, one that turns back as if it ended
  // at the joint.
  if (std::abs(first.slope - second.slope) < kNearlyZero) {
    const bool goes_on = (joint.x > before.x) == (after.x > joint.x);
    return goes_on ? AddCap(box, joint, after, width) : AddCap(box, before, joint, width);
  }
  const float x = (second.intercept - first.intercept) / (first.slope - second.slope);
  box.UpdateRect(x, first.At(x));
}

}  // namespace

CJXQ_FloatRect CJXQ_PathData::GetBoundingBox() const {
  if (empty()) return {};
  CJXQ_FloatRect box = {points_[0].x, points_[0].x, points_[0].y, points_[0].y};
  for (const CJXQ_PathPoint& point : points_) box.UpdateRect(point.x, point.y);
  return box;
}

// Starts and ends of figures get caps and the points between them get joins. Both control points
// of a curve go into the box, and its end is then handled like any other point, with the second
// control point as the neighbour that gives the direction. A figure that is closed gets caps as
// well.
CJXQ_FloatRect CJXQ_PathData::GetStrokeBoundingBox(float line_width, float /*miter_limit*/) const {
  CJXQ_FloatRect box = kNothingYet;
  const auto at = [&](size_t index) { return points_[index].position(); };
  for (size_t i = 0; i < size(); ++i) {
    if (points_[i].kind == PointKind::Bezier) {
      // A curve that lacks its other two points ends the walk, so nothing is read past the end.
      if (i + 2 >= size()) break;
      box.UpdateRect(points_[i].x, points_[i].y);
      box.UpdateRect(points_[i + 1].x, points_[i + 1].y);
      i += 2;
    }
    const bool is_last = i + 1 == size();
    if (i == 0 || points_[i].kind == PointKind::Move) {
      if (!is_last) AddCap(box, at(i + 1), at(i), line_width);
    } else if (is_last || points_[i + 1].kind == PointKind::Move) {
      AddCap(box, at(i - 1), at(i), line_width);
    } else {
      AddJoin(box, at(i - 1), at(i), at(i + 1), line_width);
    }
  }
  return box;
}

CJXQ_FloatRect CJXQ_PathData::GetEndpointBoundingBox(float width) const {
  if (empty()) return {};
  CJXQ_FloatRect box = kNothingYet;
  const auto add = [&](size_t index) { box.UpdateRect(points_[index].x, points_[index].y); };
  for (size_t i = 0; i < size(); ++i) {
    if (points_[i].kind == PointKind::Move) {
      add(i);
      continue;
    }
    if (i + 2 < size() && points_[i + 2].kind == PointKind::Bezier) add(i += 2);
    // The test for the last point comes first and keeps points_[i + 1] within the path.
    if (i + 1 == size() || i + 3 == size() || points_[i + 1].kind == PointKind::Move) add(i);
  }
  box.Normalize();
  box.Inflate(width, width);
  return box;
}
