#pragma once

// What a band at the foot of a page must be to be set apart: a page number, or a grey pattern.

#include "layout/elements/text_element.h"
#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Returns whether its text fills no more than half the width, in one line. A thin band passes whatever it
// holds.
bool IsSingleTextLineBand(const BandFacts& band);

// Returns whether it is a page number and not much else.
bool IsPageLabelFooterBand(const BandFacts& band);

// Returns whether it is "A", "b." or the like, and the text before it has all of A to D: a choice of answers.
bool IsChoiceOptionText(const CJXQDFLR_TextElement& text);

// Returns whether it is dozens of light grey strokes that were painted one after the other, about
// `line_height` high.
bool IsGreyPatternFooterBand(ElementSpan elements, float line_height);

// Moves such a pattern from the contents to the footer's elements.
bool FindGreyPatternFooter(BandSearch& search);

}  // namespace layout
