#pragma once

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// Returns whether it is what formulas are drawn with: rules, dots and signs that are dark. False for what is
// no path, or no image. `box` is where the element's ink is.
bool IsDarkPath(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box);
bool IsDarkOrSmallImage(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box);

float LumaOf(Argb color);  // 0 to 255

// One colour for all of the element, pictured at most 15 pixels long; nothing where it shows several.
std::optional<Argb> SmallPictureColor(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box);

}  // namespace layout
