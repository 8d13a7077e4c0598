#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Returns whether it has options of a question side by side, "A. 12   B. 15   C. 18", or is one of them in a
// stack.
bool IsOptionLine(const ColumnContext& context, const ColumnTextLine& line);

MatchCount CountOptionLines(const ColumnContext& context, std::span<const ColumnTextLine> lines);

}  // namespace layout::ColumnSplit
