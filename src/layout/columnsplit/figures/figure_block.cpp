#include "layout/columnsplit/figures/figure_block.h"

namespace layout::ColumnSplit {

// Figures are not told from text yet.
bool CEFigure_TestBlock(ColumnContext&, ColumnBlock&) { return false; }

}  // namespace layout::ColumnSplit
