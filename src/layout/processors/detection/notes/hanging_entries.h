#pragma once

#include "layout/processors/detection/analyzer_raster.h"

namespace layout {

// The text of entries whose second and later lines are indented, as lists of references have it. The texts
// are in reading order; the raster is that of their page, and is painted over.
ElementList CollectHangingEntries(const ElementList& texts, CJXQDFLR_BaseAnalyzer& raster);

}  // namespace layout
