#pragma once

#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {

// The items of a line, joined into phrases: a cell, a label, a part of a title. Mostly the width of a blank
// decides. Rules ask GetLinePhraseSegments, which keeps the answer.
CJXQDFLR_RangeList ParsePhraseSegments(const ColumnContext& context, const ColumnTextLine& line);

// Returns whether characters tell that two items are one phrase, however far apart: 2021年 3月, "( )", a
// label's colon.
bool IsJoinedCharPair(const LineItem& left, const LineItem& right);

}  // namespace layout::ColumnSplit
