#pragma once

// The picture in which headers, footers and backgrounds are looked for. Unlike a thumbnail, it takes anything
// long and flat for a rule, and every shading.

#include "layout/elements/layers/key_bitmap.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

// Where rules lie, in page space.
struct RuleCrossRanges {
  CJXQDFLR_RangeList tall;  // the x extents of upright rules
  CJXQDFLR_RangeList wide;  // the y extents of the others
};

void AddRuleCrossRange(const CJXQDFLR_Rect& rule, RuleCrossRanges& ranges);

// Clears the picture first. Nothing for an empty view.
std::optional<RuleCrossRanges> PaintElementKinds(const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid,
                                                 ElementSpan elements);

}  // namespace layout
