#pragma once

#include "pdf/page/fwd.h"

namespace pdf {

// Some programs paint the punctuation and the numbers of a line as one text, with gaps for the words, and the
// words as another. Cuts such texts where others stand in their gaps, so that they can be read in order.
void CutInterleavedTexts(CJXQPDF_PageObjects& objects);

}  // namespace pdf
