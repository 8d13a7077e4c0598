#pragma once

#include "layout/generators/tables/cuts/section_cut.h"

namespace layout {

// Two blocks with few rules, one below the other or side by side: where they part. A region too small for
// cells gets a cut that cannot be made, and `region.split_result` is false then.
std::optional<SectionCut> FindGapSplit(TableRegion& region);

}  // namespace layout
