#pragma once

// The pieces of text in a line, measured once: for rules that compare words of a line, or lines with each
// other. The page's lines themselves are PageLines (tree_walk.h).

#include <span>
#include <vector>

#include "base/wide_string.h"
#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

class CJXQPDF_Font;

namespace layout {

// A text element, or a drawing or picture in which characters were recognised.
struct LinePart {
  // Returns the colour of the fill, else of the stroke, with its opacity; 0 for text that is not painted, and
  // for graphics.
  Argb Color() const;

  CJXQDFLR_ContentElement* element;
  CJXQDFLR_StructureElement* span;  // that holds it
  CJXQ_WideString text;
  CJXQDFLR_Rect box;
  CJXQDFLR_FloatRange extent{};        // along the line
  float size = 0;                      // of the font; the height across the line where that is not known
  const CJXQPDF_Font* font = nullptr;  // null for graphics
  int weight = 0;                      // of the font: 400 is regular, 700 bold
};

// Returns the parts in reading order, without decorations and blanks. They are good until the tree changes.
std::span<const LinePart> LineParts(const CJXQDFLR_StructureElement& line);

}  // namespace layout
