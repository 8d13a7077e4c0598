#pragma once

// Most programs paint running heads and feet before anything else on a page.

#include "layout/generators/header_footer/band_search.h"

namespace layout {

struct PaintedBands {
  ElementList header, footer;  // with the graphics that belong to them
};

// A foot that was painted before the text above it, and a head that was painted before such a foot.
PaintedBands FindBandsPaintedFirst(ElementSpan elements, const CJXQDFLR_Rect& page);

}  // namespace layout
