#pragma once

#include "layout/columnsplit/cuts/column_cut.h"

namespace layout::ColumnSplit {

// The strip of a figure that parts the text before it from that behind; nothing when there is none.
std::optional<ColumnCut> EmitFigureBandSplits(const ColumnContext& context, Axis axis);

}  // namespace layout::ColumnSplit
