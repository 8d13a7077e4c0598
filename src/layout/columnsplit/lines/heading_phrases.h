#pragma once

#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Finds the lines in which several headings of the document's outline stand side by side, and joins the
// phrases that belong to one heading. Done once, when the region is read.
void JoinHeadingPhrases(ColumnContext& context);

}  // namespace layout::ColumnSplit
