#pragma once

// Running heads and feet that a rule across the whole section parts from the body. Two rules far apart may
// also be the frame of the page or the edges of a table; most tests here are about that.

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// The rows that are ruled at a quarter and at three quarters of the width: what crosses both may be a rule
// across the section.
struct RuleRows {
  CJXQDFLR_IntRangeSet quarter, three_quarters;
};
RuleRows FindRuleRows(const KeyBitmap& bitmap);

struct Bands {
  CJXQDFLR_IntRange header, footer;
};

// A rule near the top and one near the bottom. Where nothing else on the page is like them, the search no
// longer takes their bands for edges of a table.
std::optional<Bands> TestFramingRules(BandSearch& search, int margin, const RuleRows& rules);
// A rule near the top, and a page number at the bottom.
std::optional<Bands> TestTopRule(const BandSearch& search, int margin, const RuleRows& rules);
// A rule near the top, and none near the bottom.
std::optional<CJXQDFLR_IntRange> TestHeaderRuleOnly(const BandSearch& search, int margin,
                                                    const RuleRows& rules);

// Returns false when the band ends in a rule and its last line but that is the caption of a table.
bool ConfirmHeaderBand(const BandSearch& search, CJXQDFLR_IntRange band);

// Takes the colour of the stroke, else of the fill. Returns nothing for what is no path.
std::optional<Argb> GetPathElementArgb(const CJXQDFLR_ContentElement& element);

}  // namespace layout
