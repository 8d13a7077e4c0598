#include "layout/columnsplit/relations/page_corners.h"

namespace layout::ColumnSplit {

// Corners are not told from the text yet.
CJXQDFLR_RangeList StripsOfPageCorners(ColumnContext&, Axis) { return {}; }
bool IsGapBetweenCornerMarks(ColumnContext&, const CJXQDFLR_FloatRange&, Axis) { return false; }

}  // namespace layout::ColumnSplit
