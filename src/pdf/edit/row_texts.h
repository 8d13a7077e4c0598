#pragma once

// The lines of a text, and those that hold several texts with gaps between them, as in the rows of a form or
// a price list.

#include <vector>

#include "pdf/edit/text/variable_text.h"

namespace pdf {

std::vector<CJXQPVT_Line> LinesOf(CJXQPDF_VariableText& text);
std::vector<CJXQPVT_Word> WordsOfLine(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at);

struct TextBeforeGap {
  CJXQPVT_WordPlace end;
  CJXQ_FloatRect gap;  // empty at the end of a line, where a text has wrapped in its column
  float begin;         // of the text's first letter
};
// Returns all texts of the line but the last. The bullet or number of an item is no text.
std::vector<TextBeforeGap> FindTextsBeforeGaps(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at);

}  // namespace pdf
