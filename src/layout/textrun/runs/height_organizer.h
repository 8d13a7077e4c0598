#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Leaves text of one size and height in each run: footnote marks, indices and small capitals get their own,
// and so do underlined words.
struct CJXQDFLR_TextRun_HeightOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
