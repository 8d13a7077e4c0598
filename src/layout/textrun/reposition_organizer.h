#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Text that jumps back along the line is two texts: a price that was set before the end of its label.
struct CJXQDFLR_TextRun_RepositionOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
