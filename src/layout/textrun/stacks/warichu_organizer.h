#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// A note within a line of Japanese text, set in small rows that together are as high as the line.
struct CJXQDFLR_TextRun_WarichuOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
