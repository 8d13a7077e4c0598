#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// Such figures are not looked for yet.
std::vector<const FigureRecord*> CollectFigureCoversByFlags(ColumnContext&, FigureKind, bool) { return {}; }

}  // namespace layout::ColumnSplit
