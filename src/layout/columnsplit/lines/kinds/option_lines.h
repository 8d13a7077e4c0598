#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Options of a question side by side, "A. 12   B. 15   C. 18", or one of them in a stack.
bool IsOptionLine(ColumnContext& context, ColumnTextLine& line);

MatchCount CountOptionLines(ColumnContext& context, std::span<ColumnTextLine> lines);

}  // namespace layout::ColumnSplit
