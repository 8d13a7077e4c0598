#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Finds where the text of a line stands across it.
struct CJXQDFLR_TextRun_BaselineOrganizer {
  // Parts runs whose text does not stay in one row.
  static void CutAtRowChanges(LineEdit& line);
  // Tells the line and all in it their baseline, how far it is shifted, and the line's height.
  static void SetBaselines(LineEdit& line);
};

}  // namespace layout
