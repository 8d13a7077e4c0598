#pragma once

// Finds what lies under the pointer. Presses, cursors and highlights all depend on this.

#include "base/geometry.h"
#include "editors/fwd.h"
#include "editors/manager/editor_base.h"

namespace editors {

// The parts of an object that can be hit, in the order in which they are tested.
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

// Returns the part of the handle at this point. With `over_other` the controls around an object count even
// where another object lies under them.
PageHit HitOn(const CJXQPDF_EditManager& manager, CJXQPDF_EditHandle* handle, CJXQ_PointF point,
              bool over_other = false);

}  // namespace editors
