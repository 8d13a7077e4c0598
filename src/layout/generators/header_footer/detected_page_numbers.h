#pragma once

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// The page numbers that a detection step has found on the page, as regions in page space.
std::vector<CJXQDFLR_Rect> DetectedPageNumbers(CJXQDFLR_RecognizeContext& context);

// The rows of the picture that the lines with such numbers take.
CJXQDFLR_IntRangeSet CollectPageNumberRows(const BandSearch& search, std::span<const CJXQDFLR_Rect> regions);

}  // namespace layout
