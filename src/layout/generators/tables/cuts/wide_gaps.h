#pragma once

#include "layout/generators/tables/cuts/section_cut.h"

namespace layout {

// Two blocks with few rules, one below the other or side by side: where they part. A region without
// room for cells gets a cut that cannot be made.
std::optional<SectionCut> FindGapSplit(const TableRegion& region);

}  // namespace layout
