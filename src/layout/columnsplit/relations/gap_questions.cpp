#include "layout/columnsplit/relations/gap_questions.h"

#include "layout/columnsplit/tables/header_keys.h"

namespace layout::ColumnSplit {

// No question has its rule yet.
bool AskAboutGap(ColumnContext&, GapQuestion, const CJXQDFLR_FloatRange&) { return false; }

CJXQDFLR_RangeList ColumnContextRelationGaps(ColumnContext&) { return {}; }

CJXQDFLR_RangeList GetTableLineSpans(ColumnContext&) { return {}; }

// The rows are not looked for yet.
bool IsGapInsideTableRows(ColumnContext& context, const CJXQDFLR_FloatRange& band,
                          const CJXQDFLR_FloatRange& gap) {
  return IsInHeaderKeyRange(context, band, gap);
}

}  // namespace layout::ColumnSplit
