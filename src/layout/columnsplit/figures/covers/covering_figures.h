#pragma once

#include <vector>

#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// Graphics on which other content lies, and without which the region would have columns:
//
//   left text     right text
//   left  ############ right
//   left  ## a note ## right
//   left text     right text
std::vector<FigureRecord> FindCoveringFigures(const ColumnContext& context);

}  // namespace layout::ColumnSplit
