#include "layout/columnsplit/flow/reading_flow.h"

namespace layout::ColumnSplit {

// No flow is read from the page yet, and without one every gap counts.
bool IsGapInReadingFlow(ColumnContext&, const CJXQDFLR_IntRange&) { return true; }

}  // namespace layout::ColumnSplit
