// Rules of column_rules.h that do not exist yet, and stay silent. Whoever writes one takes it out here.

#include "layout/generators/tables/fill/column_rules.h"

namespace layout {

void DetectColumnSeparators(Fill&, const Area&) {}
void SplitFirstColumn(Fill&, const Area&) {}

bool SplitTallColumnAtSharedGap(Fill&, const Area&) { return false; }
bool SplitLeftColumnAtSharedGap(Fill&, const Area&) { return false; }
bool SplitBelowSubdividedHeader(Fill&, const Area&) { return false; }
bool SplitSpanningHeaderLine(Fill&, const Area&) { return false; }
bool IsNumberedItemStrip(Fill&, const Area&) { return false; }
bool StripNeedsColumnSplit(Fill&, const Area&) { return false; }
void SplitStripColumns(Fill&, const Area&) {}
bool ResolveUnruledStrip(Fill&, const Area&) { return false; }

std::optional<HeaderCells> BuildHeaderCellList(Fill&, const Area&, bool) { return std::nullopt; }
std::vector<float> ProposeHeaderSeparators(Fill&, const HeaderGaps&) { return {}; }
bool HasSplittableCell(Fill&, const Area&, Axis, bool) { return false; }

}  // namespace layout
