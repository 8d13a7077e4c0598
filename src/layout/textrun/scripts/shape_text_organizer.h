#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Puts the text of Thai, Tibetan, Devanagari and Burmese in order. Letters and marks of one word often come
// in several runs that lie over each other. Afterwards a run holds one script, and what the script joins into
// one sign, such as a letter with its vowel and its tone, is a cluster.
struct CJXQDFLR_TextRun_ShapeTextOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
