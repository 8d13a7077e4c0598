#pragma once

// Is this line something special among the lines around it?

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Returns whether its size differs by more than 2 from that of each line next to it.
bool IsFontSizeIsolatedLine(const ColumnContext& context, const ColumnTextLine& line);
// Returns whether it is a list item in larger text, above a smaller line that is indented.
bool IsListHeadingOverIndentedLine(const ColumnContext& context, const ColumnTextLine& line);

// Returns whether it is several headings of the document's outline side by side: see JoinHeadingPhrases.
bool IsOutlineHeaderLine(const ColumnTextLine& line);

// Returns whether it is a list of Chinese names, or a name in a column of such.
bool IsSurnameLine(const ColumnContext& context, const ColumnTextLine& line);

}  // namespace layout::ColumnSplit
