#pragma once

// Running heads and feet that the document itself has marked, or that an earlier step has set apart.

#include "layout/generators/header_footer/band_search.h"

namespace layout {

struct WantedBands {
  bool header = true, footer = true;
};

// Returns what is still to be sought on a page whose sections may have been marked already. One band that is
// marked says that the other is not there, unless the page has it on other pages too or the document tags
// one.
WantedBands GetHeaderFooterSearchFlags(const CJXQDFLR_StructureElement& root);

// Settles the bands by pagination artifacts that are attached to the top or to the bottom of the page, if
// they stand apart from the rest. Clears the flags of those that it has settled.
void DetectTaggedHeaderFooter(BandSearch& search, WantedBands& wanted);

}  // namespace layout
