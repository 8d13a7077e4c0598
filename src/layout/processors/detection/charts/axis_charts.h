#pragma once

#include "layout/elements/element_access.h"

namespace layout {

// Returns whether graphics look like a chart on axes: bars along a line, a grid, a plot.
bool IsAxisChartGroup(const ElementList& group);

}  // namespace layout
