#pragma once

// What an element really paints, found out by rendering it alone.

#include <optional>

#include "layout/elements/fwd.h"
#include "layout/framework/geometry.h"

namespace layout {

// Whether it paints nothing visible within `clip`; the null box is no clip.
bool ElementShowsNoInk(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& clip);

// The box around its ink in `within`. Nothing unless that is clearly smaller than `within`.
std::optional<CJXQDFLR_Rect> GetElementInkBoxWithin(const CJXQDFLR_ContentElement& element,
                                                    const CJXQDFLR_Rect& within);

}  // namespace layout
