#include "layout/columnsplit/rules/band_tests.h"

namespace layout::ColumnSplit {

// No bands are built yet that could be asked about.
bool AreBlockRecordsParallel(const ColumnContext&, const RuleBand&, const RuleBand&) { return false; }
bool TestBandInsideLines(ColumnContext&, const RuleBand&) { return false; }
bool IsRecordCrossedByBand(ColumnContext&, const RuleBand&) { return false; }

}  // namespace layout::ColumnSplit
