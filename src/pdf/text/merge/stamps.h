#pragma once

#include <vector>

#include "base/geometry.h"
#include "pdf/page/fwd.h"
#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Watermarks, headers and footers stand in forms of their own, and their text is not among that of the page.
// But a stamp that has a place to itself is text like any other for whoever clicks on it.
//
// Returns the text of the stamp at `point`, which lies on the page itself from then on. None for text that
// runs across that of the page, and for what the program that has made it keeps its settings with.
std::vector<TextBoxBlock> TakeStampAt(CJXQPDF_Page& page, CJXQ_PointF point);

}  // namespace pdf
