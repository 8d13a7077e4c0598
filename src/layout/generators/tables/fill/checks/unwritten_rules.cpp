// Checks of region_checks.h that do not exist yet, and have no objection. Whoever writes one takes it out
// here.

#include "layout/generators/tables/fill/region_checks.h"

namespace layout {

bool IsPlausibleRuledGrid(const Area&) { return true; }
bool IsTwoBlockRowTable(const Area&) { return false; }
bool HasVaryingRowStructure(const Area&) { return false; }
bool AreColumnLinesInContentGaps(const Area&) { return false; }
bool HasInnerCaptionRow(const Area&) { return false; }
bool IsUndividedCell(const Area&) { return false; }
bool HasContentsSlice(const Area&) { return false; }
bool HasSliceWithCentredLargeRows(const Area&) { return false; }
PixelRect TrimCellEdgeSlices(const Area& table) { return table.box(); }
bool DoCellRowsShareColumns(std::span<const Area>) { return false; }
bool IsSingleColumnCell(const Area&) { return true; }

}  // namespace layout
