#pragma once

#include "layout/elements/fwd.h"

namespace layout {

// Returns whether a drawing that lies on a line belongs to its text, as an underline, a stroke through a word
// or letters drawn over their own text do. One that only happens to lie there does not: a panel, a logo, a
// ring or a box around words.
bool KeepDecorationInLine(const CJXQDFLR_StructureElement& mark, const CJXQDFLR_StructureElement& line);

}  // namespace layout
