#pragma once

// Rules from one corner of a cell to the opposite one, as in a divided heading or a cell that is struck out.

#include <optional>

#include "layout/elements/path_element.h"
#include "layout/elements/tree/structure_attribute.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

struct CellDiagonal {
  bool rises = false;  // from bottom left to top right
  float width = -1;    // -1 when it is not known
  Argb color = 0;      // 0 when it is not known
};

// Returns nothing when the path is no diagonal of that cell.
std::optional<CellDiagonal> MeasureCellDiagonal(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& cell,
                                                const TableRegion& region);

// Takes the diagonals of a cell out of `elements`. Paths that are rulings stay.
struct CellDiagonals {
  ElementList paths;
  std::vector<CellDiagonal> diagonals;
};
CellDiagonals ExtractCellDiagonals(const CJXQDFLR_Rect& cell, const TableRegion& region,
                                   ElementList& elements);

// The first in each direction.
void WriteDiagonals(std::span<const CellDiagonal> diagonals, AttributeMap& attributes);

}  // namespace layout
