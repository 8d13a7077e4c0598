#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// "Name: Smith            Born: 1970": a gap wider than any between words ends a run, and so does a picture.
struct CJXQDFLR_TextRun_IntervalOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
