#pragma once

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// The box around a line by its characters, each as high as its font allows.
CJXQDFLR_Rect InkBoxOf(const CJXQDFLR_StructureElement& line);

}  // namespace layout
