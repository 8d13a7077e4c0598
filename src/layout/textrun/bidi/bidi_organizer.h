#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Puts text of right-to-left scripts, and what stands between it, into the order in which it is read:
//
//   on the page:  .Word 2021 םלוע םולש      runs:  םלוע םולש | 2021 | Word | .
struct CJXQDFLR_TextRun_BidiOrganizer {
  // Gives each run text of one direction, decides how the line as a whole is read, and turns it so.
  static void Process(LineEdit& line);
  // Near the end of the chain: unites what lies within other right-to-left runs, such as marks that were
  // drawn apart from their letters, and sorts the line.
  static void MergeRightToLeftLines(LineEdit& line);
};

}  // namespace layout
