#pragma once

#include "layout/elements/element_access.h"

namespace layout {

// On a sheet that shows several slides or small pages, only the sheet itself is the ground: shortens the run
// by the panels and all that belongs to them.
//
//   [sheet] [slide [box] [box]] [slide [picture]]  ->  [sheet]
void TrimRunAtPanelGrid(ElementSpan elements, CJXQDFLR_IntRange& run);

}  // namespace layout
