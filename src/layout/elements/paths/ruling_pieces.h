#pragma once

// Tables and boxes are often drawn as one filled path. These tests find the rulings in it. They are tried in
// the order in which they stand here, and note what they find in the element's `piece_kind`.
//
// `thickness` is the most that a rule may have. Boxes are in page space.

#include <vector>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

using RulingPieces = std::vector<CJXQDFLR_Rect>;  // empty when the test fails

inline bool IsRuleOrDot(const CJXQDFLR_Rect& box, float thickness = -1) {
  return box.IsRuleLike(thickness) || box.IsDotLike(thickness);
}

inline Axis LongAxis(const CJXQDFLR_Rect& box) { return box.Width() > box.Height() ? Axis::X : Axis::Y; }

// Returns whether it has four thin sides and nothing between them.
bool PathElementIsFilledFrame(const CJXQDFLR_PathElement& path);

// The same for a rectangle cut out of another, smaller than those frames but larger than a box to tick. It
// needs no picture.
bool PathElementIsCellBorder(const CJXQDFLR_PathElement& path);

// The box of any element that is itself a rule or a dot; else the edges of a sparse path, if all are such.
RulingPieces PathElementRulingPieces(const CJXQDFLR_ContentElement& element, float thickness);
// The same for a page object of any size, however it is painted.
RulingPieces PathObjectRulingPieces(CJXQDFLR_PageObjectElement& link, float thickness);

// The rows, then the columns, of a small grid of thin bars.
RulingPieces PathElementGridPieces(const CJXQDFLR_PathElement& path, float thickness);

}  // namespace layout
