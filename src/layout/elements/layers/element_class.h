#pragma once

// What an element counts as where a region is cut into columns, and how its colour stands to others.

#include <optional>

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/layers/pixel_grid.h"
#include "layout/elements/layers/thumbnail_profile.h"

namespace layout {

// Text, also in pictures; a rule of at most that thickness; or a graphic. A white rule is a graphic.
InkClass ElementClassColor(const CJXQDFLR_ContentElement& element, float thickness);

// Judges by the one colour that the element shows; returns false when it shows several.
bool ElementHasColor(const CJXQDFLR_ContentElement& element);
bool ElementColorNear(const CJXQDFLR_ContentElement& element, Argb color, float distance);
bool IsNearWhitePathElement(const CJXQDFLR_ContentElement& element);

// Returns the part of the page that some pixel rows (Axis::Y) or columns of a picture show. `picture` is its
// place in the grid.
std::optional<CJXQDFLR_Rect> BitmapBandToPageRect(const CJXQDFLR_PixelGrid& grid, const PixelRect& picture,
                                                  CJXQDFLR_IntRange band, Axis axis);

}  // namespace layout
