#include "layout/columnsplit/flow/reading_flow.h"

namespace layout::ColumnSplit {

// No flow is read from the page yet, and without one every gap counts.
bool IsGapInReadingFlow(ColumnContext&, const CJXQDFLR_IntRange&) { return true; }

std::optional<CJXQDFLR_Rect> FindGapFlowItem(ColumnContext&, const CJXQDFLR_FloatRange&,
                                             const CJXQDFLR_FloatRange&) {
  return {};
}

}  // namespace layout::ColumnSplit
