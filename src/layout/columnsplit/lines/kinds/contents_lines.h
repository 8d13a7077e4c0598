#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Returns whether an item stands at another height than those before it: the line has several rows, side by
// side.
bool HasMisalignedLineItems(const ColumnTextLine& line);

// Returns whether it is an entry of a table of contents: a title with leaders and a page number, or only one
// of these; also the heading "目录". Two entries side by side are none. `line.contents` says what was found.
bool IsContentsLine(const ColumnContext& context, const ColumnTextLine& line);

float ContentsLineShare(const ColumnContext& context, std::span<const ColumnTextLine> lines);

}  // namespace layout::ColumnSplit
