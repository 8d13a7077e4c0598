// Directions, turns about a point, and the quadrilaterals of turned text.

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/geometry.h"

namespace {

constexpr double kPi = 3.1415926;  // thresholds on angles were set with these digits
constexpr float kEpsilon = std::numeric_limits<float>::epsilon();

// Without `prepend`, RotateAt turns about (-x, -y), so the negated centre makes this a turn about
// the centre itself.
CJXQ_Matrix TurnAbout(CJXQ_PointF centre, float degrees) {
  CJXQ_Matrix matrix;
  matrix.RotateAt(base::DegreesToRadians(degrees), -centre.x, -centre.y);
  return matrix;
}

float Distance(CJXQ_PointF a, CJXQ_PointF b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Some writers list corners 2 and 3 the other way round, so that the two short sides cross.
bool SidesCross(const CJXQ_Quad& quad) {
  constexpr float kLeastLean = 0.1f, kLeastSlopeDifference = 0.1f;
  const CJXQ_PointF start = quad.corners[3] - quad.corners[0], end = quad.corners[2] - quad.corners[1];
  const float start_lean = std::fabs(start.x), end_lean = std::fabs(end.x);
  // The tests against kEpsilon keep the divisions away from zero. A box 10 wide and 2 high with
  // corners 2 and 3 swapped has sides (10, 2) and (-10, 2): slopes 0.2 and -0.2 differ by 0.4, so
  // they cross.
  return (start_lean >= kLeastLean || end_lean >= kLeastLean) && start_lean >= kEpsilon &&
         end_lean >= kEpsilon && std::fabs(start.y / start.x - end.y / end.x) >= kLeastSlopeDifference;
}

bool IsUpright(float degrees) { return degrees < 0.5f || degrees > 359.5f; }

CJXQ_Quad MergeUpright(const CJXQ_Quad& quad, const CJXQ_Quad& other, bool across_only) {
  CJXQ_FloatRect box = quad.GetBoundingRect();
  const CJXQ_FloatRect added = other.GetBoundingRect();
  // With `across_only` the added box borrows this one's left and right, so the union can change
  // only bottom and top.
  box.Union(across_only ? CJXQ_FloatRect{box.left, box.right, added.bottom, added.top} : added);
  return CJXQ_Quad::FromRect(box);
}

}  // namespace

float base::DegreesToRadians(float degrees) { return static_cast<float>(degrees * kPi / 180); }

float VectorAngleDegrees(CJXQ_PointF vector) {
  if (std::fabs(vector.y) < kEpsilon) return vector.x < 0 ? 180 : 0;
  if (std::fabs(vector.x) < kEpsilon) return vector.y > 0 ? 90 : 270;
  // atan covers only -90 to 90, so the signs choose the quadrant: (-1, 1) gives -45 and then 135,
  // (1, -1) gives -45 and then 315. The axes were handled above, before the division.
  const auto degrees = static_cast<float>(std::atan(double{vector.y} / vector.x) * 180 / kPi);
  if (vector.x < 0) return degrees + 180;
  return degrees < 0 ? degrees + 360 : degrees;
}

CJXQ_Matrix MakeRectCenterRotationMatrix(const CJXQ_FloatRect& rect, float degrees, bool reverse) {
  // fmod keeps the sign, so -450 becomes -90 here and 270 in the next line.
  degrees = std::fmod(reverse ? 360 - degrees : degrees, 360.0f);
  return TurnAbout(rect.Center(), degrees < 0 ? degrees + 360 : degrees);
}

void CJXQ_Quad::Transform(const CJXQ_Matrix& matrix) {
  for (CJXQ_PointF& corner : corners) corner = matrix.Transform(corner);
}

CJXQ_FloatRect CJXQ_Quad::GetBoundingRect() const { return BoundingRectOfPoints(corners); }

float CJXQ_Quad::GetAngleDegrees() const {
  constexpr auto kHalfTurn = static_cast<float>(kPi);
  const CJXQ_PointF baseline = corners[1] - corners[0];
  // Measured clockwise from the y axis, then turned into the usual angle.
  float radians = std::atan2(1.0f, 0.0f) - std::atan2(baseline.x, baseline.y);
  // A baseline along (-1, -1) measures 90 + 135 = 225 degrees, is folded to -135 here, and comes
  // back as 225 at the return.
  if (radians > kHalfTurn) radians -= 2 * kHalfTurn;
  const float degrees = radians * 180 / kHalfTurn;
  return degrees < 0 ? degrees + 360 : degrees;
}

bool CJXQ_Quad::IsDegenerate() const {
  // A baseline wholly left of and below the origin counts as one that was never set.
  const bool unset = std::max({corners[0].x, corners[0].y, corners[1].x, corners[1].y}) < kEpsilon;
  return unset || Distance(corners[0], corners[3]) < kEpsilon || Distance(corners[0], corners[1]) < kEpsilon;
}

bool CJXQ_Quad::MergeAligned(const CJXQ_Quad& other, bool across_only) {
  if (IsDegenerate() || other.IsDegenerate()) return false;
  if (SidesCross(*this)) std::swap(corners[2], corners[3]);

  const float angle = GetAngleDegrees(), other_angle = other.GetAngleDegrees();
  if (std::fabs(angle - other_angle) > 1) return false;
  if (IsUpright(angle) && IsUpright(other_angle)) {
    *this = MergeUpright(*this, other, across_only);
    return true;
  }

  // A copy, because the merge overwrites corners[0] and the turn back needs the same point.
  const CJXQ_PointF pivot = corners[0];
  // A baseline at 30 degrees is turned by another 330 and so lies level, where plain boxes can be
  // merged.
  const CJXQ_Matrix to_upright = TurnAbout(pivot, 360 - angle);
  CJXQ_Quad added = other;
  added.Transform(to_upright);
  // Both quads take this one's turn. The other may then still lean by up to a degree, and its
  // bounding box takes that in.
  Transform(to_upright);
  *this = MergeUpright(*this, added, across_only);
  Transform(TurnAbout(pivot, angle));
  return true;
}
