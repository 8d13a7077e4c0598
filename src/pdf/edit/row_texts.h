#pragma once

// Lines that hold several texts with gaps between them, as in the rows of a form or a price list.

#include <vector>

#include "pdf/edit/text/variable_text.h"

namespace pdf {

struct GapInLine {
  CJXQPVT_WordPlace begin, end;  // where the text before it ends, and that behind it begins
};

std::vector<CJXQPVT_Word> WordsOfLine(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at);
// Returns the gaps that a page has left, but for those behind the bullet or number of an item.
std::vector<GapInLine> FindGapsInLine(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at);

}  // namespace pdf
