#pragma once

#include "layout/columnsplit/context/column_context.h"

namespace layout {

// Of two cuts on one axis, which is made now? The other comes when its part of the region is looked at again.
bool IsBetterCut(ColumnSplit::ColumnContext& context, ColumnSplit::ColumnSplitResult& candidate,
                 ColumnSplit::ColumnSplitResult& winner, Axis axis);

// Whether the place of a cut at a figure or rule is filled by these from top to bottom, with no text beside
// them in their column. Keeps its answer with the result.
bool SplitResultTest(ColumnSplit::ColumnContext& context, ColumnSplit::ColumnSplitResult& result);

}  // namespace layout
