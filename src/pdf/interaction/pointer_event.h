#pragma once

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

}  // namespace pdf
