#pragma once

#include "layout/basics/range_list.h"

namespace layout {

// Unites the lines of text that one row of a table has when its label wraps beside a single line of the other
// columns:
//
//   Profit before
//                    1,204
//   income taxes
//
// All lists go by height: the lines of text of all columns, those of the first column, and, when it matters
// that nothing stands beside the label's own lines, those of the other columns.
void JoinWrappedLabels(CJXQDFLR_RangeList& rows, const CJXQDFLR_RangeList& first_column,
                       const CJXQDFLR_RangeList* other_columns = nullptr);

}  // namespace layout
