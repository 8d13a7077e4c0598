#pragma once

// Do all rows of a table divide alike? Each list tells what one row covers from left to right, the top row
// first. Most callers ask the same of columns and the lines of text in them; what is a column here is a row
// there.

#include <span>
#include <vector>

#include "layout/basics/range_list.h"

namespace layout {

using RangeLists = std::span<const CJXQDFLR_RangeList>;

// ---- Against the columns of the whole table. `is_complete` tells of each row whether it has them all.

// Returns whether two rows that follow each other continue the first one, or the first third of the rows is
// complete.
bool RowsFollowFirstRowDivision(const CJXQDFLR_RangeList& whole, RangeLists rows,
                                const std::vector<bool>& is_complete);
// Returns whether the first and the last row have the same few columns, and each row has something in the
// middle of them.
bool RowsMatchFirstAndLastRowColumns(const CJXQDFLR_RangeList& whole, RangeLists rows);
// Returns whether only the first row has fewer columns than the table.
bool InnerRowsUnionMatchesDivision(const CJXQDFLR_RangeList& whole, RangeLists rows);
// Returns whether all rows but the first have the same columns, once slivers in front of a piece belong to
// it.
bool RowsShareDivisionAfterMerge(RangeLists rows, const std::vector<bool>& is_complete, float size);

// ---- Among each other

// `counts` are the numbers of pieces of all rows, the empty ones too.
bool AreRowListsColumnConsistent(const CJXQDFLR_RangeList& whole, RangeLists rows,
                                 std::span<const int> counts);

}  // namespace layout
