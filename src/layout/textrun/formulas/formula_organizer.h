#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Formulas within lines of text become elements of their own:
//
//   Σ with its limits, a fraction around its bar, two rows of equations  ->  Formula
//
// A line without any text becomes one drawing.
struct CJXQDFLR_TextRun_FormulaOrganizer {
  static void Process(LineEdit& line);
  // For the lite edition, which has no formulas: fractions become two runs above each other.
  static void StackFractions(LineEdit& line);
};

}  // namespace layout
