#pragma once

#include "layout/columnsplit/context/column_context.h"

namespace layout {

// Returns whether, of two cuts on one axis, the candidate is made now and not the winner so far. The other
// comes when its part of the region is looked at again.
bool IsBetterCut(const ColumnSplit::ColumnContext& context, const ColumnSplit::ColumnSplitResult& candidate,
                 const ColumnSplit::ColumnSplitResult& winner, Axis axis);

// Returns whether the cut parts labels from their prices, dates or numbers, each at the end of its line.
// These line up, but nobody reads them as a column.
bool PartsLabelsFromValues(const ColumnSplit::ColumnContext& context,
                           const ColumnSplit::ColumnSplitResult& cut);

// Returns whether the cut goes through the wide blanks of justified lines in a narrow cell of a table.
bool PartsJustifiedText(const ColumnSplit::ColumnContext& context, const ColumnSplit::ColumnSplitResult& cut);

// Returns whether the cut leaves nothing but typed strokes on the left, as those of a directory tree.
bool PartsStrokesFromText(const ColumnSplit::ColumnSplitResult& cut);

// Returns whether the place of a cut at a figure or rule is filled by these from top to bottom, with no text
// beside them in their column. Keeps its answer with the result.
bool SplitResultTest(const ColumnSplit::ColumnContext& context, const ColumnSplit::ColumnSplitResult& result);

}  // namespace layout
