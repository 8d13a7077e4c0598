#pragma once

// What lies under the pointer? Asked once an event; presses, cursors and highlights follow from the answer.

#include "base/geometry.h"
#include "editors/fwd.h"
#include "editors/manager/editor_base.h"

namespace editors {

// In the order in which they are looked for.
enum class Part {
  None,
  ResizeGrip,
  ControlPoint,
  Frame,
  RotateGrip,
  TableBorder,
  TableZone,
  TableCell,
  Inside
};

struct PageHit {
  explicit operator bool() const { return part != Part::None; }

  CJXQPDF_EditHandle* handle = nullptr;
  Part part = Part::None;
  int index = -1;  // of the grip, the point, the row or the column
  TableZone zone = {};
  IJXQPDF_EditorBase::Cell cell = {-1, -1};
  TableBorderHit border = {};
};

// The part of this handle; `over_other` lets controls win although the point lies on the object itself.
PageHit HitOn(const CJXQPDF_EditManager& manager, CJXQPDF_EditHandle* handle, CJXQ_PointF point,
              bool over_other = false);

}  // namespace editors
