#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

struct CellPlace {
  CJXQDFLR_Rect rect;  // in page space; null when the cell has none
  // As far as the lines themselves tell: solid, dashed, double or hidden.
  PerSide<BorderStyle> styles{BorderStyle::kHidden, BorderStyle::kHidden, BorderStyle::kHidden,
                              BorderStyle::kHidden};
};

// One for each cell of the region. Generators that know better than the lines where cells end have their own.
using CellLocator = std::vector<CellPlace> (*)(const TableRegion& region);

// Locates them from the middle of the lines that draw a cell's borders, or from the rulings that were found
// there.
std::vector<CellPlace> LocateCellBorders(const TableRegion& region);

}  // namespace layout
