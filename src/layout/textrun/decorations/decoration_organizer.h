#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Finds what decorates the text of a line: underlines, strokes through it, lines over it, highlights and
// grounds, whether they are drawn, typed or annotations. They become the line's leading children, marked with
// attr::kDecoration, kColor and, for underlines, kUnderlineValues; the text is broken where they begin and
// end.
struct CJXQDFLR_TextRun_DecorationOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
