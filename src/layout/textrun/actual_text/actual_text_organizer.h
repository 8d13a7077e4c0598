#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Finds text that the page draws with paths or small images, such as outlined words or the check marks of a
// table, and has the line model read it. What was read becomes an element of type kActualText, with a part
// for each character. A line in which nothing can be read stays as it was.
struct CJXQDFLR_TextRun_ActualTextOrganizer {
  // The first pass of all.
  static void Process(LineEdit& line);
  // Runs behind the one for links: joins what was read piece by piece, and files the legends of drawn
  // symbols.
  static void MergeAndFileLegends(LineEdit& line);
};

}  // namespace layout
