#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Makes one group of the strokes and pictures that are one mark on the page. Underlines are often drawn word
// by word, dotted leaders dot by dot, and one path may have come into several groups.
struct CJXQDFLR_TextRun_ArtifactOrganizer {
  // Runs before decorations are looked for, on marks that share a page object, underlines and overlines.
  static void Process(LineEdit& line);
  // Runs after that, on what stands before, between and behind the words.
  static void RegroupGapMarks(LineEdit& line);
};

}  // namespace layout
