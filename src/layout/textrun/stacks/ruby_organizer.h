#pragma once

#include "layout/textrun/line_edit.h"

namespace layout {

// Small characters that tell how to read the word below them:
//
//   にほん
//   日 本     ->  Ruby [にほん / 日本]
struct CJXQDFLR_TextRun_RubyOrganizer {
  static void Process(LineEdit& line);
};

}  // namespace layout
