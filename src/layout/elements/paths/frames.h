#pragma once

// Do separate bars make a box? The coverages are the shares of its width and of its height, such as 0.9, that
// each side must have drawn.

#include <span>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

bool RectsFormFrame(std::span<const CJXQDFLR_Rect> rects, float width_coverage, float height_coverage);
bool ElementsFormFrame(ElementSpan elements, float width_coverage, float height_coverage);
// Returns whether they make a box with a curve in each corner, and perhaps a background.
bool ElementsFormCorneredFrame(ElementSpan elements, float width_coverage, float height_coverage);

}  // namespace layout
