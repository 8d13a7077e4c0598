#pragma once

// Do elements draw the rulings of a table? They are painted into a key-colour picture of their own, at two
// pixels to the size of the text.

#include "layout/elements/fwd.h"

namespace layout {

class CJXQDFLR_ThumbnailColourProfile;

// A single rule counts too. A font size that is NaN or not positive means the default. With a profile, which
// is told how each element was painted, filled frames and grids are taken apart into their rulings.
bool ElementsRenderAsTable(ElementSpan elements, float font_size,
                           CJXQDFLR_ThumbnailColourProfile* profile = nullptr);
// Draws the elements at the mean font size of `measured`.
bool ElementsRenderAsTableBySize(ElementSpan measured, ElementSpan elements);
inline bool ElementsRenderAsTableBySize(ElementSpan elements) {
  return ElementsRenderAsTableBySize(elements, elements);
}

// Returns whether `grid` draws many long thin rulings, and `inner` lies between the outermost.
bool ElementsInsideRuledGrid(ElementSpan grid, ElementSpan inner);

}  // namespace layout
