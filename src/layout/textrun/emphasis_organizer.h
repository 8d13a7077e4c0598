#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Dots that stress the characters above them, as in East Asian text:
//
//   重要な点       each dot becomes a decoration of the line,
//   • •            and each stressed character an element of its own
struct CJXQDFLR_TextRun_EmOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
