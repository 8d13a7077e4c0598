#pragma once

// Did the page write this and that in one go? Programs mostly write a line, or a column, without a break, so
// the order of page objects tells a blank between words from a gutter.

#include "base/function_ref.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Returns whether two ranges of page objects follow each other, with nothing between them but what is no text
// of the region. Empty ranges join nothing.
bool AreRangesJoinedByKnownGap(const ColumnContext& context, const CJXQDFLR_IntRange& a,
                               const CJXQDFLR_IntRange& b);
// The same, and the page's reading flow leaves that gap too.
bool AreRangesJoinedInFlow(const ColumnContext& context, const CJXQDFLR_IntRange& a,
                           const CJXQDFLR_IntRange& b);
// Returns whether nothing lies between them but what has been set aside on the page.
bool AreRangesJoinableByGap(const ColumnContext& context, const CJXQDFLR_IntRange& a,
                            const CJXQDFLR_IntRange& b);

// Returns whether the test holds for all neighbours in the list. A single range passes, an empty list does
// not.
bool AllAdjacentRangesSatisfy(
    const ColumnContext& context, const CJXQDFLR_IntRangeSet& ranges,
    base::FunctionRef<bool(const CJXQDFLR_IntRange&, const CJXQDFLR_IntRange&)> test);
bool AreAllJoinedByKnownGaps(const ColumnContext& context, const CJXQDFLR_IntRangeSet& ranges);

}  // namespace layout::ColumnSplit
