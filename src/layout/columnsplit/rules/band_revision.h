#pragma once

#include <vector>

#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// A last look at a copy of the region's bands before it is cut at them: which part lines of text that belong
// together?
void ReviseBandsForCut(const ColumnContext& context, std::vector<RuleBand>& bands);

}  // namespace layout::ColumnSplit
