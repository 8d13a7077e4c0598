#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Text that was read from pictures of its glyphs has the usual mix-ups, which the characters around them, and
// their own size and place in the line, set right:
//
//   "2o24"  ->  "2024"     "CoMPANY"  ->  "COMPANY"     a small ring at the foot of a Chinese line  ->  "。"
//
// Drawings that stand for text are corrected at once. Each character of a font casts a vote for what its code
// means; SemanticCorrectionProcessor counts them.
struct CJXQDFLR_TextRun_CheckerOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
