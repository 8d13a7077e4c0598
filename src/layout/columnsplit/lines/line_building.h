#pragma once

#include "layout/basics/geometry.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// Sorts the region's text into lines, one for each range of `context.text_extents.y`, and measures them.
// Ranges that belong to one printed line are merged, such as those of its raised numbers.
void BuildColumnTextLines(ColumnContext& context, ElementSpan elements);

// The boxes of its characters, or of those recognised in it, in the region's reading frame. Blanks have the
// null box.
void ForEachCharBox(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                    base::FunctionRef<void(const CJXQDFLR_Rect& box, int index)> visit);

// Adds an element that lies in the item; false when it has no characters. A formula has no size of its own.
bool AddElementToItem(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                      float formula_size, LineItem& item);

// Measures all characters at least `least` wide; returns 0 when there are none.
float MeasureCharWidth(const ColumnContext& context, ElementSpan elements, float least);

}  // namespace layout::ColumnSplit
