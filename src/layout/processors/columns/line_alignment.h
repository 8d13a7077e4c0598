#pragma once

#include "layout/processors/columns/column_facts.h"

namespace layout {

class CJXQDFLR_FontUtils;

// Returns whether the lines of each column start, end or are centred on one edge, as those of running text
// and of tables are. Only the first line may be out of line, if the first lines of all columns are the head
// of a table; without `fonts` nothing is.
bool ColumnLinesAreAligned(const CJXQDFLR_StructureElement& set, float line_height,
                           CJXQDFLR_FontUtils* fonts);

}  // namespace layout
