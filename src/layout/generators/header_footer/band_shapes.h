#pragma once

// What the picture of a band tells: text and rules as in a running head, or as in a table or a form?

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Returns whether short bands of a line or two lie far from a middle that fills most of the page. `page` and
// `section` are in pixels of the page.
bool IsThreeBandPage(const BandSearch& search, const PixelRect& page, const PixelRect& section, int margin);

// Returns whether other parts of the page lie lower than the band.
bool IsContentBelowFooter(const BandSearch& search, CJXQDFLR_IntRange band);

// Returns whether the same short runs of text stand right above those of the last row: they are letters cut
// in two.
bool BottomRunsContinueAbove(const KeyBitmap& bitmap, const CJXQDFLR_IntRangeSet& runs);

// Returns whether there is a blank to fill in between two texts: "Signed ________ Date".
bool IsTextRuleTextBand(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Edition edition);

// Returns whether it is small text over the width of the section, parted in the middle, with a number:
// "Annual report      12".
bool HeaderSizeContrastTest(const BandSearch& search, CJXQDFLR_IntRange band, CJXQDFLR_IntRange below);

// Returns whether the band ends in a rule that underlines its text. `side` tells how many rows may hold the
// text.
bool RuleUnderTextTest(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, BandSide side, Edition edition);

// Returns whether it is a thin band that is an edge of a table, or of other content between rules.
bool IsRuledStructureBand(const BandFacts& band);

}  // namespace layout
