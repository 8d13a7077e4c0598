#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Whether an item stands at another height than those before it: the line has several rows, side by side.
bool HasMisalignedLineItems(ColumnTextLine& line);

// An entry of a table of contents: a title with leaders and a page number, or only one of these; also the
// heading "目录". Two entries side by side are none. `line.contents` says what was found.
bool IsCatalogLine(ColumnContext& context, ColumnTextLine& line);

float CatalogLineShare(ColumnContext& context, std::span<ColumnTextLine> lines);

}  // namespace layout::ColumnSplit
