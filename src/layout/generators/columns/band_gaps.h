#pragma once

#include "layout/columnsplit/context/column_context.h"

namespace layout {

// Returns whether a gap between two columns, or two pieces of a band, is a gutter, and no blank inside a row
// of short texts.
bool PairGapConfirmed(const ColumnSplit::ColumnContext& context, const ColumnSplit::ColumnBlock& a,
                      const ColumnSplit::ColumnBlock& b);

// Returns whether two bands of lines are different things: columns begin or end there, the type grows, a
// figure stands beside text. Gaps inside the bands that part nothing have been closed.
bool DoesGapPartBands(const ColumnSplit::ColumnContext& context, const ColumnSplit::ColumnBlock& above,
                      const ColumnSplit::ColumnBlock& below, const CJXQDFLR_FloatRange& gap);

}  // namespace layout
