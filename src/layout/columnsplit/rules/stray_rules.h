#pragma once

#include <vector>

#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

// Drops the bands that part nothing: short dashes, the strokes of a figure, the sign of a root.
void RemoveNoiseRecords(const ColumnContext& context, std::vector<RuleBand>& bands);

}  // namespace layout::ColumnSplit
