#pragma once

#include <vector>

#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// Drops the bands at which the region must not be cut, since they lie in something that is one: a part with
// columns of its own, a figure, a bar code, a row of icons.
void RemoveBandsInFigures(const ColumnContext& context, std::vector<RuleBand>& bands);

}  // namespace layout::ColumnSplit
