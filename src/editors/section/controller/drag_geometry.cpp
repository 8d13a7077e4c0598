/*
 * Works out how frames, arrow keys and handles behave when a section and its view are turned.
 * Angles are reduced to whole quarter turns, which then shift a key, a handle number or a move.
 * For snapping, NearestLine finds a signed distance, SnapAxis::Hold turns it into a jump, and
 * Follow keeps the frame there until the pointer has gone far enough. SnapAxis and SteppedTurn
 * carry state between steps; the free functions keep none.
 */
#include "editors/section/controller/drag_geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pdf/form/controls/keys.h"
#include "pdf/interaction/edit_overlay.h"

std::vector<pdf::EditGuideLine> RectGuideLines(const CJXQ_FloatRect& rect) {
  if (rect.IsEmpty()) return {};
  std::vector<pdf::EditGuideLine> lines;
  for (const float x : editors::LinesAcross(rect))
    lines.push_back({.from = {x, rect.top}, .to = {x, rect.bottom}});
  for (const float y : editors::LinesUp(rect))
    lines.push_back({.from = {rect.left, y}, .to = {rect.right, y}});
  return lines;
}

namespace editors {
namespace {

constexpr float kFullTurn = 360;

// One subtraction is enough while both angles are below 360: 270 and 180 give 90.
float SumOfAngles(float a, float b) {
  const float sum = a + b;
  return sum >= kFullTurn ? sum - kFullTurn : sum;
}

CJXQ_PointF QuarterTurned(int quarters, CJXQ_PointF move) {
  for (; quarters > 0; --quarters) move = {-move.y, move.x};
  return move;
}

}  // namespace

int QuarterTurns(float degrees) {
  // Each range includes its upper bound, so 135 gives 1, 315 gives 3 and 316 gives 0.
  if (degrees > 45 && degrees <= 135) return 1;
  if (degrees > 135 && degrees <= 225) return 2;
  return degrees > 225 && degrees <= 315 ? 3 : 0;
}

int MapArrowKey(float section_angle, float view_angle, int key) {
  // The order matters, since one step along it stands for a quarter turn: at 90 degrees Left,
  // index 0, becomes Up.
  constexpr std::array kClockwise = {pdf::key::kLeft, pdf::key::kUp, pdf::key::kRight, pdf::key::kDown};
  const auto pressed = std::ranges::find(kClockwise, key);
  if (pressed == kClockwise.end()) return key;
  const int quarters = QuarterTurns(SumOfAngles(section_angle, view_angle));
  return kClockwise[(pressed - kClockwise.begin() + quarters) % kClockwise.size()];
}

int RotateHandleIndex(float section_angle, float view_angle, int handle) {
  // A half turn puts a handle opposite, on the same line through the centre, so only odd quarters
  // shift the number.
  const bool lies_on_its_side = QuarterTurns(SumOfAngles(section_angle, view_angle)) % 2 == 1;
  return lies_on_its_side ? (handle + 2) % kHandleCount : handle;
}

CJXQ_FloatRect MoveHandleEdges(CJXQ_FloatRect rect, int handle, CJXQ_PointF by) {
  if (handle == 0 || handle == 6 || handle == 7) rect.left += by.x;
  if (handle == 2 || handle == 3 || handle == 4) rect.right += by.x;
  if (handle == 0 || handle == 1 || handle == 2) rect.bottom += by.y;
  if (handle == 4 || handle == 5 || handle == 6) rect.top += by.y;
  return rect;
}

CJXQ_FloatRect WithRoomFor(CJXQ_FloatRect rect, float font_size) {
  rect.Normalize();
  rect.right = std::max(rect.right, rect.left + font_size);
  rect.bottom = std::min(rect.bottom, rect.top - font_size);
  return rect;
}

float TurnBetween(CJXQ_PointF from, CJXQ_PointF to, CJXQ_PointF centre) {
  const CJXQ_PointF a = from - centre, b = to - centre;
  // With x passed first, atan2 measures clockwise from straight up, so subtracting the end from
  // the start counts counter-clockwise.
  const float degrees = (std::atan2(a.x, a.y) - std::atan2(b.x, b.y)) * 180 / std::numbers::pi_v<float>;
  return degrees < 0 ? degrees + kFullTurn : degrees;
}

CJXQ_FloatRect TurnedFrame(const CJXQ_FloatRect& rect, float degrees, const CJXQ_FloatRect& page_box) {
  // The two turns cancel in angle and leave a shift, so the frame stays upright.
  return (MakeRectCenterRotationMatrix(rect, degrees) *
          MakeRectCenterRotationMatrix(page_box, degrees, /*reverse=*/true))
      .TransformRect(rect);
}

CJXQ_PointF ToPageAxes(float section_angle, CJXQ_PointF move) {
  return QuarterTurned(QuarterTurns(section_angle), move);
}

CJXQ_PointF FromPageAxes(float section_angle, CJXQ_PointF move) {
  return QuarterTurned((4 - QuarterTurns(section_angle)) % 4, move);
}

float SnapAxis::Follow(float move, float reach, bool& came_loose) {
  constexpr float kSlack = 0.01f;
  came_loose = false;
  if (!held) {
    // Hold does not clear the offset, so a free axis is zeroed here, before a guide can catch it.
    offset = distance = 0;
    return move;
  }
  offset += move;
  // With a reach of 6.5 and a jump of 6, the pointer must travel more than 12.5. Adding the signed
  // distance then undoes the jump.
  if (std::fabs(offset) - reach - std::fabs(distance) <= kSlack) return 0;
  const float to_pointer = offset + distance;
  *this = {};
  came_loose = true;
  return to_pointer;
}

std::optional<float> NearestLine(std::span<const float> lines, std::span<const float> others, float reach) {
  std::optional<float> nearest;
  for (const float line : lines) {
    for (const float other : others) {
      const float distance = line - other;
      // The comparison is strict, so on a tie the first pair found stays.
      if (std::fabs(distance) < (nearest ? std::fabs(*nearest) : reach)) nearest = distance;
    }
  }
  return nearest;
}

SteppedTurn::Rest SteppedTurn::Step(float degrees, float section_angle) {
  const auto turn = [&](float& value) {
    value -= degrees;
    if (value < 0) value += kFullTurn;
  };
  turn(angle);
  turn(total);
  float shown = angle + section_angle;
  if (shown > kFullTurn) shown -= kFullTurn;

  constexpr float kPull = 1, kQuarter = 90;
  const float target = std::round(shown / kQuarter) * kQuarter;
  if (std::fabs(shown - target) >= kPull) {
    rests = false;
    return Rest::None;
  }
  const Rest rest = rests ? Rest::GoesOn : Rest::Begun;
  rests = true;
  angle += target - shown;
  // The angle is pulled to the quarter while the total runs on; at 90 against 91.5 the angle
  // catches up. A gap of 100 or more means that one of them wrapped at zero, not that the quarter
  // was passed.
  const float passed = std::fabs(angle - total);
  if (passed > kPull && passed < 100) angle = total;
  return rest;
}

}  // namespace editors
