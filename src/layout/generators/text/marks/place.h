#pragma once

#include "layout/basics/edition.h"
#include "layout/generators/text/marks/mark.h"
#include "layout/generators/text/text_line.h"

namespace layout {

// A mark, and the lines around it. All boxes are turned by the frame of the lines: the one above is above.
struct Place {
  const Mark& what;
  CJXQDFLR_Rect mark;
  const CJXQDFLR_TextLine& text;
  const CJXQDFLR_TextLine* text_above;  // null where there is no such line
  const CJXQDFLR_TextLine* text_below;
  float cell;  // of the thumbnail that the lines were found in, as large as the type
  Edition edition;

  // The boxes of their text; null where there is none.
  CJXQDFLR_Rect line = text.text_box();
  CJXQDFLR_Rect above = text_above ? text_above->text_box() : CJXQDFLR_Rect{};
  CJXQDFLR_Rect below = text_below ? text_below->text_box() : CJXQDFLR_Rect{};
};

}  // namespace layout
