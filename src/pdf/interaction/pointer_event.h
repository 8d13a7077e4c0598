#pragma once

#include <algorithm>
#include <cmath>

#include "base/geometry.h"
#include "pdf/interaction/field_event.h"

namespace pdf {

enum class PointerKind {
  Enter,  // it has come over whoever is told
  Leave,
  Move,
  Wheel,
  LeftDown,
  LeftUp,
  LeftDoubleClick,
  LeftTripleClick,
  RightDown,
  RightUp,
  RightDoubleClick,
  MiddleDown,
  MiddleUp,
  MiddleDoubleClick,
};

// The point is in the space of whoever is told. Enter and Leave have none.
struct PointerEvent {
  PointerKind kind;
  CJXQ_PointF point = {};
  EventFlags keys = 0;
  int wheel = 0;  // how far it has turned

  PointerEvent At(CJXQ_PointF other) const { return {kind, other, keys, wheel}; }
};

// Whether the pointer is where it was pressed, but for a hand that trembles. `scale` is how many pixels one
// unit of the points takes.
inline bool IsClick(CJXQ_PointF pressed, CJXQ_PointF point, float scale) {
  constexpr float kStill = 3;  // pixels
  const CJXQ_PointF by = point - pressed;
  return std::max(std::abs(by.x), std::abs(by.y)) * scale < kStill;
}

// Returns where text is selected to, which must be upright. A hand that trembles between two lines stays in
// its own.
inline CJXQ_PointF SelectionEnd(CJXQ_PointF pressed, CJXQ_PointF point, float scale) {
  return {point.x, IsClick(pressed, point, scale) ? pressed.y : point.y};
}

}  // namespace pdf
