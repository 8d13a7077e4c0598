#pragma once

#include "layout/generators/tables/cuts/section_cut.h"

namespace layout {

// Where a rule along the top counts although it does not reach from side to side.
struct OpenSides {
  bool left = false, right = false;
};

// The top rule is doubled: apart from it, what is left of the region begins with a rule again. Returns
// the rule and the rest.
std::optional<SectionCut> HasRuleBelowTopLines(const TableRegion& region, OpenSides open);

}  // namespace layout
