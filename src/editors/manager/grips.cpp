/*
 * Computes the rectangles of the resize grips and of the rotate grip around an object, in units of
 * the page. Sizes given in pixels are divided by the scale, so the grips look equally large at any
 * zoom. Both functions keep no state and return nothing when the scale is near zero, since they
 * divide by it.
 */
#include "editors/manager/grips.h"

#include <algorithm>

#include "pdf/sdk/page_view.h"

std::optional<editors::GripRects> BuildGripRects(const CJXQ_FloatRect& rect, float scale) {
  constexpr float kHalfSize = 5;  // of a corner, in pixels
  if (editors::IsNearZero(scale)) return {};
  const float half = kHalfSize / scale;
  const auto around = [](CJXQ_PointF centre, float half_width, float half_height) {
    return CJXQ_FloatRect{centre.x - half_width, centre.x + half_width, centre.y - half_height,
                          centre.y + half_height};
  };
  const CJXQ_PointF middle = rect.Center();
  editors::GripRects grips;
  grips[0] = around({rect.left, rect.bottom}, half, half);
  grips[2] = around({rect.right, rect.bottom}, half, half);
  grips[4] = around({rect.right, rect.top}, half, half);
  grips[6] = around({rect.left, rect.top}, half, half);
  // A corner grip takes `half` of a side at either end and a side grip 4 * `half` in its middle,
  // together 6 * `half`: 30 units at scale 1. One short side drops the side grips of both
  // directions.
  const float least_room = 6 * half - editors::kTolerance;
  if (rect.Width() < least_room || rect.Height() < least_room) return grips;
  const float along = 2 * half, across = 0.6f * half;
  grips[1] = around({middle.x, rect.bottom}, along, across);
  grips[3] = around({rect.right, middle.y}, across, along);
  grips[5] = around({middle.x, rect.top}, along, across);
  grips[7] = around({rect.left, middle.y}, across, along);
  return grips;
}

std::optional<CJXQ_FloatRect> RotateGripRect(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                                             float scale) {
  constexpr float kStick = 18, kLongestStick = 9, kHalfSize = 10, kGap = 3;
  if (editors::IsNearZero(scale)) return {};
  const float half = kHalfSize / scale;
  // At scale 1 this is 9 + 3 = 12 units, at scale 4 it is 4.5 + 0.75 = 5.25.
  const float away = std::min(kStick / scale, kLongestStick) + kGap / scale;
  const float rotation = page.PageViewGetRotationDegrees();
  const auto is_turned = [&](float degrees) { return editors::IsNearZero(rotation - degrees); };
  CJXQ_PointF centre = rect.Center();
  if (is_turned(0)) {
    centre.y = rect.top + away;
  } else if (is_turned(270)) {
    centre.x = rect.right + away;
  } else if (is_turned(180)) {
    centre.y = rect.bottom - away;
  } else {
    // At 90 degrees the left side of the page is on top.
    centre.x = rect.left - away;
  }
  return CJXQ_FloatRect{centre.x - half, centre.x + half, centre.y - half, centre.y + half};
}
