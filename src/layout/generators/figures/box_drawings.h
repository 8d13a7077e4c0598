#pragma once

// Does a group of paths draw one box?

#include "layout/elements/fwd.h"
#include "layout/elements/layers/key_bitmap.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

// Returns whether rules run along all four edges.
bool IsFramed(const KeyBitmap& picture);

// Returns whether there are four straight sides, and perhaps one thing within them.
bool IsBoxOfFourLines(ElementSpan elements);
// The same, where each corner may have a curve.
bool IsSinglePathFrame(ElementSpan elements);
// Returns whether it is seven or eight pieces whose picture is a frame, or one outline around at least that
// share of it. `grid` is that of the section's picture.
bool IsLineBoxDrawing(const CJXQDFLR_PixelGrid& grid, ElementSpan elements, float least_share = 0.7f);

}  // namespace layout
