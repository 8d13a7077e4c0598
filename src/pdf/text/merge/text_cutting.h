#pragma once

#include <vector>

#include "pdf/page/fwd.h"

namespace pdf {

// Cuts a text into several objects, which together look as before. `cuts` are the items that begin the second
// and later ones, in ascending order. Returns those.
std::vector<CJXQPDF_TextObject*> CutText(CJXQPDF_PageObjects& holder, CJXQPDF_TextObject& text,
                                         std::vector<int> cuts);

}  // namespace pdf
