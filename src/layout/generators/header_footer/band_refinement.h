#pragma once

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Looks for a running head or foot in the outermost rows of the section, where the two-sided tests have found
// none: a few rows that a blank row or a rule parts from the body. Stores its rows in the search. `margin` is
// the number of rows that a plain band may have.
void RefineBand(BandSearch& search, BandSide side, int margin);

}  // namespace layout
