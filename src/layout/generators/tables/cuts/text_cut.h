#pragma once

#include <span>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// A text to be replaced by its pieces, which nobody lists yet.
struct TextCut {
  CJXQDFLR_ContentElement* text;
  ElementList pieces;
};

// Cuts where the box begins and ends. What is no text, or lies wholly inside the box or outside, is left out.
std::vector<TextCut> SplitTextElementsAtRect(ElementSpan elements, const CJXQDFLR_Rect& box);

// The list with the pieces in the place of the texts.
ElementList ReplaceByPieces(ElementSpan elements, std::span<const TextCut> cuts);

}  // namespace layout
