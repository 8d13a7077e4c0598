#pragma once

// Lines that hold several texts with gaps between them, as in the rows of a form or a price list.

#include <vector>

#include "pdf/edit/text/variable_text.h"

namespace pdf {

std::vector<CJXQPVT_Word> WordsOfLine(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at);
// Returns where all texts of the line end but the last. The bullet or number of an item is no text.
std::vector<CJXQPVT_WordPlace> FindTextsBeforeGaps(CJXQPDF_VariableText& text, const CJXQPVT_WordPlace& at);

}  // namespace pdf
