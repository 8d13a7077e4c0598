#pragma once

// Does a band read as content rather than as a running head or foot?

#include <vector>

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// From the bottom line to the top one; in each, from left to right. Text that was recognised in graphics
// counts as text.
std::vector<ElementList> GroupElementsIntoLines(ElementSpan elements, bool with_graphics = true);

// False for "Table 3 ...": what is at the top of the page then is that table.
bool TopLineIsNotTableCaption(ElementSpan elements, Edition edition);

// False without any text.
bool AllTextElementsBold(ElementSpan elements);

// A question, a list, a footnote, a heading and the like.
bool IsBodyContentBand(const BandFacts& band);

}  // namespace layout
