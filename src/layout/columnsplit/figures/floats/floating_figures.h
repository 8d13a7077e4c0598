#pragma once

#include <vector>

#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// Figures set into running text, each with the labels and the caption that belong to it:
//
//   The quick brown fox jumps
//   over the       ##########
//   lazy dog       ##########
//   and then       Figure 1
//   it runs on and on and on.
std::vector<FigureRecord> FindFloatingFigures(const ColumnContext& context);

}  // namespace layout::ColumnSplit
