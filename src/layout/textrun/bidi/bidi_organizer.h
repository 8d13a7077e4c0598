#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Puts text of right-to-left scripts, and what stands between it, into the order in which it is read:
//
//   on the page:  .Word 2021 םלוע םולש      runs:  םלוע םולש | 2021 | Word | .
struct CJXQDFLR_TextRun_BidiOrganizer {
  // Gives each run text of one direction, decides how the line as a whole is read, and turns it so.
  static void Process(LineEdit& line);
  // For the passes that look for words: sorts the line as it is read, and makes one run again of Latin
  // phrases.
  static void RestoreRuns(LineEdit& line);
  // Near the end of the chain: unites what lies within other right-to-left runs, such as marks that were
  // drawn apart from their letters, and sorts the line.
  static void MergeRightToLeftLines(LineEdit& line);
};

// Puts the children in the order in which they are read: Latin words within Hebrew text from the left, Hebrew
// words within Latin text from the right.
void SortAsRead(LineEdit& line);

}  // namespace layout
