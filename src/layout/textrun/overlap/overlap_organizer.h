#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Builds the runs of a line anew from what stands in it. Text that lies over other text gets runs of its own,
// and rows above each other become a stack of runs.
struct CJXQDFLR_TextRun_OverlapOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
