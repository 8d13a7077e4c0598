#include "layout/columnsplit/relations/gap_questions.h"

namespace layout::ColumnSplit {

// No question has its rule yet.
bool AskAboutGap(ColumnContext&, GapQuestion, const CJXQDFLR_FloatRange&) { return false; }

CJXQDFLR_RangeList ColumnContextRelationGaps(ColumnContext&) { return {}; }

CJXQDFLR_RangeList GetTableLineSpans(ColumnContext&) { return {}; }

}  // namespace layout::ColumnSplit
