#pragma once

// A line cut into pieces that are coarser than its items: labels with their texts, entries, titles.

#include <vector>

#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/lines/text_segment.h"

namespace layout::ColumnSplit {

// Joins items over all gaps narrower than `width`. `ranges` are those of the items.
void RegroupLineItems(CJXQDFLR_RangeList& ranges, std::vector<LineItem>& items, float width);

// Parts the line where the blanks are wide for it.
std::vector<LineItem> SplitAtWideGaps(const ColumnTextLine& line);
// The same, with what tells a title: where the piece stands, and how much larger the line is than those
// around.
std::vector<TextSegment> SplitIntoTitles(const ColumnContext& context, const ColumnTextLine& line);

}  // namespace layout::ColumnSplit
