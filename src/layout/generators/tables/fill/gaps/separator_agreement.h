#pragma once

// Do the rows of a table bear out the columns that were found for it?

#include <vector>

#include "layout/basics/range_list.h"

namespace layout {

// `columns` is what all rows cover together, `rows` what each does. Closes the gaps of the rows that no
// column explains; false when what is left contradicts itself. `size` is about that of a character.
bool ReconcileRowGapsWithSeparators(const CJXQDFLR_RangeList& columns, std::vector<CJXQDFLR_RangeList>& rows,
                                    float size);

// Returns whether the first list has few pieces for the width of the widest one.
bool IsFirstListSparse(std::span<const CJXQDFLR_RangeList> lists, float size);

// Returns whether `content` covers twice as much as the pieces of `others` do, in the widest column and left
// of it. True where there are no such pieces, or many columns.
bool HasDominantContentInWidestColumn(const CJXQDFLR_RangeList& content, const CJXQDFLR_RangeList& others,
                                      const CJXQDFLR_RangeList& columns, float size);

// Returns whether the first column stands where the first column of a table can stand under `header`.
bool CheckFirstColumnPlacement(const CJXQDFLR_RangeList& header, std::span<const CJXQDFLR_RangeList> rows,
                               const CJXQDFLR_RangeList& body, const CJXQDFLR_RangeList& columns, float size);

}  // namespace layout
