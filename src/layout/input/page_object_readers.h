#pragma once

// How a page object is painted, the forms around it taken into account.

#include <optional>

#include "layout/elements/fwd.h"
#include "layout/framework/geometry.h"

namespace layout {

// False when the object, a transparency group around it or, for an annotation, anything in its appearance has
// a blend mode other than Normal. It says nothing about ink.
bool IsPageObjectVisible(const CJXQDFLR_PageObjectElement& link);
bool UsesSaturationBlend(const CJXQDFLR_PageObjectElement& link);

// 0 to 255. Nothing for a link without a page object.
std::optional<int> GetPageObjectAlpha(const CJXQDFLR_PageObjectElement& link, Paint paint);

bool HasClipPath(const CJXQDFLR_PageObjectElement& link);
// Null without a clip.
CJXQDFLR_Rect GetPageObjectClipBox(const CJXQDFLR_PageObjectElement& link, Space space);

}  // namespace layout
