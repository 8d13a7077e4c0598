#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Gives the hyphen of a word that goes on in the next line an element of its own, so that readers can join
// the word.
struct CJXQDFLR_TextRun_HyphenOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
