#pragma once

#include "layout/generators/columns/splitters.h"

namespace layout {

// The cut at the gap, among those that filters have left open, that divides columns (X) or bands (Y) most
// clearly.
ColumnSplitProposal SplitAtPlainGaps(const ColumnSplit::ColumnContext& context,
                                     ColumnSplit::ColumnStrips& strips, Axis axis);

// Returns whether thin rules lie all over the region and no text: a drawing of which a cut would make pieces.
bool IsRuledDrawingSection(const ColumnSplit::ColumnContext& context);

}  // namespace layout
