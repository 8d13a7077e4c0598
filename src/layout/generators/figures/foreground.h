#pragma once

#include "layout/generators/figures/figure_parts.h"

namespace layout {

// Text in one box with graphics: into what lies under these, and what lies over them.
//
//   a framed heading  ->  [frame, a ground] [heading, on that ground]
//
// False when there are no graphics.
bool SplitForegroundBackground(const FigureParts& parts, ElementSpan graphics);

}  // namespace layout
