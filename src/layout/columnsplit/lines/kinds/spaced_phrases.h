#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Returns whether it has short phrases far apart, and is one text all the same: names, options, entries of a
// contents page.
bool IsDispersePhraseLine(const ColumnContext& context, const ColumnTextLine& line);
// Asks anew for all lines.
void ForgetDispersePhraseLines(const ColumnContext& context);

}  // namespace layout::ColumnSplit
