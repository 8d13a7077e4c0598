#include "layout/columnsplit/figures/figure_cuts.h"

namespace layout::ColumnSplit {

// Figures part nothing yet.
std::optional<ColumnCut> EmitFigureBandSplits(ColumnContext&, Axis) { return std::nullopt; }

}  // namespace layout::ColumnSplit
