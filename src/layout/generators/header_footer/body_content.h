#pragma once

// Does a band read as content rather than as a running head or foot?

#include <vector>

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Returns the lines from the bottom to the top; in each, the elements from left to right. Text that was
// recognised in graphics counts as text.
std::vector<ElementList> GroupElementsIntoLines(ElementSpan elements, bool with_graphics = true);

// Returns false for "Table 3 ...": what is at the top of the page then is that table.
bool TopLineIsNotTableCaption(ElementSpan elements, Edition edition);

// Returns false without any text.
bool AllTextElementsBold(ElementSpan elements);

// Returns whether it is a question, a list, a footnote, a heading or the like.
bool IsBodyContentBand(const BandFacts& band);

}  // namespace layout
