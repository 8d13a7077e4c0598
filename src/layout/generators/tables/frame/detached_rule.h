#pragma once

#include "layout/generators/tables/cuts/split_gap.h"

namespace layout {

// The first or the last of the rows is a short rule of its own, with a gap to the rule of the table: where
// this gap is.
std::optional<SplitGap> FindDetachedEdgeRule(const TableRegion& region);

}  // namespace layout
