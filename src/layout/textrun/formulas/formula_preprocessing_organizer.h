#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Tidies up the formulas that a detection service has seen in a line, before any other pass looks at its
// runs:
//
//   text "x" [= a] "+" [b/c] "holds"   ->   text [x = a + b/c] text
//
// What overlaps a formula or follows it closely goes into it, and what turns out to be plain text comes out.
// Lines without a formula stay as they are.
struct CJXQDFLR_TextRun_PreprocessingFormulaOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
