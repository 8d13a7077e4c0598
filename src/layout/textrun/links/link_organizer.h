#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Makes links of what link annotations cover, and of printed web addresses, also where one goes on in the
// next line. A link made from an annotation holds it before its text; dot leaders get text elements of their
// own.
struct CJXQDFLR_TextRun_LinkOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
