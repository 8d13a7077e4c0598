#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Boxes and rings that were drawn at the start of an item get a character: "[drawing] Milk" -> "☐ Milk". A
// box that was read as the ideograph 口 becomes "□".
struct CJXQDFLR_TextRun_ListStyleOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
