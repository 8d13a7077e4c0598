#pragma once

#include "layout/generators/cascade.h"
#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Puts the last tests to the bands that the search has found, and cuts the section into header, body and
// footer. False, and the section is as it was, when no band is left.
bool EmitBandLayers(Attempt& attempt, BandSearch& search);

// Returns whether a band in these rows would be set apart.
bool MayBeSetApart(const BandSearch& search, BandSide side, CJXQDFLR_IntRange rows);

}  // namespace layout
