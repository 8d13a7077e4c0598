#pragma once

#include <cmath>

#include "base/function_ref.h"
#include "layout/elements/element_access.h"

namespace layout {

// How wide a blank must be to part two charts, as a share of the shorter side of what it parts.
struct GapLimits {
  float least_across, most_across;  // between charts side by side
  float least_down;                 // between charts one above the other
};
inline constexpr float kAnyGap = HUGE_VALF;

struct SplitGroup {
  ElementList first, second;  // the left one, or the lower one
};
using AcceptSplit = base::FunctionRef<bool(const SplitGroup&)>;

// Cuts at the widest gap, as often as `accept` allows it. What has no box goes to `left_over` when its group
// is cut.
std::vector<ElementList> SplitAtGaps(std::vector<ElementList> groups, const GapLimits& limits,
                                     AcceptSplit accept, ElementList& left_over);

// One cut into a lower and an upper part.
std::optional<SplitGroup> SplitGroupAtYGap(ElementSpan group, float least_gap, ElementList& left_over);

}  // namespace layout
