#pragma once

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Looks for a running head or foot in the outermost rows of the section, where the two-sided tests have found
// none: a few rows that a blank row or a rule parts from the body. Stores its rows in the search. `margin` is
// the number of rows that a plain band may have.
void RefineBand(BandSearch& search, BandSide side, int margin);

// Returns whether the page begins or ends with a line that stands alone in its margin, as plain as the text,
// and is a running head or foot: the page has a number at its other end, or the line itself has one.
bool IsLineInMargin(const BandSearch& search, BandSide side, bool is_page_numbered);

}  // namespace layout
