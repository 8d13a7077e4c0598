#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Two rows of text that fill a line are two lines.
struct CJXQDFLR_TextRun_RowOrderOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
