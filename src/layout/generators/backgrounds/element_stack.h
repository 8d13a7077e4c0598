#pragma once

// A section sorted by what lies over what.

#include "layout/elements/fwd.h"

namespace layout {

struct ElementStack {
  ElementList under;   // what the ground hides, or what was painted before it
  ElementList ground;  // none: there is no ground
  ElementList above;
};

// The cascade looks for grounds twice: before tables with few rules and columns are tried, and among what
// those have left. The second search knows less exactly what it has before it, and is content with less.
enum class GroundSearch : uint8_t { kBeforeColumns, kAfterColumns };

}  // namespace layout
