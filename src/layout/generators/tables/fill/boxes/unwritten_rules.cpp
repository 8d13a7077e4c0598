// Passes over boxes that do not exist yet, and leave them as they are. Whoever writes one takes it out here.

#include "layout/generators/tables/fill/box_passes.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/region_checks.h"

namespace layout {

Boxes SplitBoxAtSpecialBands(Fill&, const PixelRect& box) { return {box}; }
Boxes SplitOffSourceNote(Fill&, const PixelRect& box) { return {box}; }
Boxes SplitBoxAroundImageBlocks(Fill&, const PixelRect& box) { return {box}; }
Boxes SplitCellByFillBands(Fill&, const PixelRect& box) { return {box}; }
Boxes SplitCellAtRuledBands(Fill&, const PixelRect& box) { return {box}; }
Boxes SplitCellBelowHangingColumns(Fill&, const PixelRect& box) { return {box}; }
Boxes SplitHeaderFromUniformRows(Fill&, const PixelRect& box) { return {box}; }
Boxes SplitTallCellColumns(Fill&, const PixelRect& box) { return {box}; }

Boxes MergeAlternatingBands(Fill&, const Boxes& boxes) { return boxes; }
Boxes MergeStackedBoxes(Fill&, const Boxes& boxes) { return boxes; }
Boxes MergeStackedBoxesSplittingHeader(Fill&, const Boxes& boxes) { return boxes; }

PixelRect CutContinuedTableCaption(Fill&, const Area& table) { return table.box(); }
PixelRect CutTrailingNoteLine(Fill&, const Area& table) { return table.box(); }
bool TryStatementTable(Fill&, const Area&) { return false; }

}  // namespace layout
