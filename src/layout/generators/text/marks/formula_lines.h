#pragma once

#include "layout/generators/text/text_line.h"

namespace layout {

// A formula often falls apart into lines: what stands above and below a fraction's bar, the limits of a sum,
// lowered letters. These come back into the line that they belong to, and so do full stops behind fractions,
// which are taken out of `loose`.
void RunFormulaPass(CJXQDFLR_TextSection& section, std::vector<CJXQDFLR_TextLine>& loose);

// Returns whether a rule stands at the middle of the line's height, beside its text. `bar` is turned by the
// frame of the line.
bool IsFractionBar(const CJXQDFLR_TextLine& line, const CJXQDFLR_Rect& bar);

}  // namespace layout
