#pragma once

// Drawings whose lines look like the rulings of a table. None of them is recognised yet.

#include "layout/generators/tables/table_region.h"

namespace layout {

inline bool DetectScatteredBoxes(const TableRegion&) { return false; }
inline bool DetectSlantedPathFigure(const TableRegion&) { return false; }
inline bool DetectBarChartGrid(const TableRegion&) { return false; }

}  // namespace layout
