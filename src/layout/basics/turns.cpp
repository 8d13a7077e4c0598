/*
 * Reads angles out of matrices and turns boxes by them. MatrixRotationAngle gives whole degrees,
 * and MatrixQuarterTurnAngle first snaps directions close to an axis and falls back on it for the
 * rest. DegreesAskew measures the small tilt from the nearest axis, and CommonDegreesAskew settles
 * on one tilt for many texts.
 */
#include "layout/basics/turns.h"

#include <numbers>

namespace layout {
namespace {

// Counter-clockwise.
struct Turn {
  double cosine, sine;
};

// Quarter turns are exact, so that edges which were in line stay so.
Turn ClockwiseTurn(int angle) {
  switch (angle) {
    case 90:
      return {0, -1};
    case 180:
      return {-1, 0};
    case 270:
      return {0, 1};
    default:
      return {std::cos(angle * std::numbers::pi / 180), -std::sin(angle * std::numbers::pi / 180)};
  }
}

// The products are formed in double, which holds the product of two floats exactly.
double Determinant(const CJXQ_Matrix& m) { return double{m.a} * m.d - double{m.b} * m.c; }

}  // namespace

int MatrixRotationAngle(const CJXQ_Matrix& matrix) {
  if (std::fabs(Determinant(matrix)) < kEpsilon) return 0;
  const double degrees = std::atan2(double{matrix.b}, double{matrix.a}) * 180 / std::numbers::pi;
  // The remainder is taken after rounding, so 359.7 becomes 0 and not 360.
  return base::RoundToInt(degrees < 0 ? degrees + 360 : degrees) % 360;
}

int MatrixQuarterTurnAngle(const CJXQ_Matrix& m) {
  constexpr float kSinThreeDegrees = 0.050593f;
  const float x_tolerance = m.GetXUnit() * kSinThreeDegrees;
  const bool runs_vertically = x_tolerance >= std::fabs(m.a);
  const bool runs_horizontally = x_tolerance >= std::fabs(m.b);
  // Close to neither axis, or to both because the matrix is degenerate: the snapping cannot
  // decide.
  if (runs_vertically == runs_horizontally) return MatrixRotationAngle(m);
  if (runs_vertically) return m.b > 0 ? 90 : 270;

  const bool stands_straight = m.GetYUnit() * kSinThreeDegrees >= std::fabs(m.c);
  if ((stands_straight ? m.d : m.a) >= 0) return 0;
  // A half turn reverses both axes and keeps the determinant positive. A mere reflection makes it
  // negative and counts as unturned.
  return Determinant(m) >= 0 ? 180 : 0;
}

CJXQDFLR_Rect RotatedBBox(const CJXQDFLR_Rect& page_rect, CJXQDFLR_Point centre, const CJXQ_Matrix& matrix,
                          const CJXQDFLR_Rect& object_rect, int angle) {
  if (angle <= 0 || angle >= 360) return page_rect;
  if (object_rect.IsEmpty()) return {};
  const Turn turn = ClockwiseTurn(angle);
  CJXQDFLR_Rect turned;
  // All four corners are needed, as after an oblique turn each side of the box may be set by a
  // different one.
  for (const CJXQ_PointF corner : CJXQ_Quad::FromRect(object_rect.ToFloatRect()).corners) {
    const CJXQ_PointF placed = matrix.Transform(corner);
    const double x = double{placed.x} - centre.x, y = double{placed.y} - centre.y;
    turned.AddPoint(static_cast<float>(centre.x + x * turn.cosine - y * turn.sine),
                    static_cast<float>(centre.y + x * turn.sine + y * turn.cosine));
  }
  return turned;
}

float DegreesAskew(const CJXQ_Matrix& matrix) {
  if (!(matrix.a * matrix.d - matrix.b * matrix.c > 0)) return 0;
  // Steep text is measured from the vertical, which keeps the result within 45 degrees: a = 0.1
  // and b = 1 give a slope of -0.1, about -5.7 degrees.
  const bool is_level = std::fabs(matrix.b) < std::fabs(matrix.a);
  const float slope = is_level ? matrix.b / matrix.a : -matrix.a / matrix.b;
  return std::atan(slope) * 180 / std::numbers::pi_v<float>;
}

float CommonDegreesAskew(std::vector<AskewText> texts) {
  constexpr float kLeastAngle = 0.75f, kAlike = 1, kNearlyAll = 0.9f;
  std::ranges::sort(texts, {}, &AskewText::degrees);
  int characters = 0, before = 0, alike = 0;
  for (const AskewText& text : texts) characters += text.characters;
  // Finds the median weighted by characters. With 10 characters at 0 degrees, 30 at 2 and 10 at
  // 2.5 it is 2, but only 40 of 50 are within a degree of it, short of the 45 required, so the
  // result is 0.
  const auto middle = std::ranges::find_if(
      texts, [&](const AskewText& text) { return 2 * (before += text.characters) >= characters; });
  if (middle == texts.end() || std::fabs(middle->degrees) < kLeastAngle) return 0;
  for (const AskewText& text : texts) {
    if (std::fabs(text.degrees - middle->degrees) < kAlike) alike += text.characters;
  }
  return alike >= kNearlyAll * characters ? middle->degrees : 0;
}

}  // namespace layout
