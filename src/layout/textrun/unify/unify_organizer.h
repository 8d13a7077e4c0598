#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Text may be printed twice: for bold letters, for a shadow, or hidden in the colour of the ground. What
// stands for one character becomes a run of kind kUnified, of which readers take the last element; glyphs of
// several objects that are squeezed into each other, such as the parts of a logo, one of kind kContent.
struct CJXQDFLR_TextRun_UnifyOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
