// Rules of row_rules.h that do not exist yet, and stay silent. Whoever writes one takes it out here.

#include "layout/generators/tables/fill/row_rules.h"

namespace layout {

void FillRows(Fill&, const Area&) {}
void FillBesideRowHeaderColumn(Fill&, const Area&) {}
void FillRecordedBands(Fill&, const Area&, std::span<const CJXQDFLR_IntRange>, CJXQDFLR_IntRange) {}
bool ShouldFillWholeTable(Fill&, const Area&) { return true; }
bool AddRowRulingsFromFirstColumn(Fill&, const Area&) { return false; }
std::optional<RowStarts> SplitSpanningBands(Fill&, const Area&) { return std::nullopt; }
void BuildStripRowSeparators(Fill&, const Area&) {}

bool CompleteRulings(Fill&) { return false; }
bool InsertRowSeparatorsByTextLines(Fill&, const Area&, bool) { return false; }

}  // namespace layout
