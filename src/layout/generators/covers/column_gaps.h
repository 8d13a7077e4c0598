#pragma once

#include "layout/generators/covers/bands.h"

namespace layout::covers {

// The narrowest gap between two bands that can part columns. A graphic that fills the edge of a column makes
// the gap beside it easier to see.
float BandPairGapThreshold(const CoverBand* a, const CoverBand* b, bool beside_graphic);

// Closes the gaps that part no columns, in both lists. `columns` are the intervals of the bands. Whether
// there are two columns left.
bool AnalyseColumnGaps(const CoverContext& context, CoverBands& bands, CJXQDFLR_RangeList& columns);

}  // namespace layout::covers
