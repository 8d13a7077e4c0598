#include "layout/columnsplit/lines/kinds/spaced_phrases.h"

#include "layout/columnsplit/context/column_context.h"

namespace layout::ColumnSplit {

// Such lines are not told apart yet.
bool IsDispersePhraseLine(ColumnContext&, ColumnTextLine&) { return false; }

void ForgetDispersePhraseLines(ColumnContext& context) {
  for (ColumnTextLine& line : context.lines) line.kinds.Forget(LineKind::kSpacedPhrases);
}

}  // namespace layout::ColumnSplit
