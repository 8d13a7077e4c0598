#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Whether an item stands at another height than those before it: the line has several rows, side by side.
bool HasMisalignedLineItems(ColumnTextLine& line);

// An entry of a table of contents.
bool IsCatalogLine(ColumnContext& context, ColumnTextLine& line);

}  // namespace layout::ColumnSplit
