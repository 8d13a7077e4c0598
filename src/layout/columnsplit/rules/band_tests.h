#pragma once

#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// Whether the rules of two bands run side by side.
bool AreBlockRecordsParallel(const ColumnContext& context, const RuleBand& a, const RuleBand& b);
// Whether the rules stand inside the lines of text that they meet.
bool TestBandInsideLines(ColumnContext& context, const RuleBand& band);
// Whether rules across them meet those of the band.
bool IsRecordCrossedByBand(ColumnContext& context, const RuleBand& band);

}  // namespace layout::ColumnSplit
