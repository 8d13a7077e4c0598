#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether a curve is plotted over the lines of a region, or bars rise from one base in it.
bool ShowsPlottedData(const TableRegion& region);

// Returns whether a part of the page belongs to a chart that was found in this way.
bool IsPlotOfData(CJXQDFLR_RecognizeContext& context, const CJXQDFLR_Rect& part);

}  // namespace layout
