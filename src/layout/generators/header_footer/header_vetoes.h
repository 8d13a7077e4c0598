#pragma once

// What stands at the top of a page and is no running head: titles, mastheads, the heads of tables.

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// The usual size among the elements; that of body text when none has any.
float TypicalFontSize(ElementSpan elements);

// Returns whether it is clearly larger than the text below. Low bands must be much larger, unless `low_too`.
bool IsHeaderTitleLike(const BandFacts& band, bool low_too);

// Returns whether rules like its own part the sections of the page. Unlike those of a table they lie far
// apart.
bool IsRuledLikeSections(const BandFacts& band);

// Returns whether it is the red name of an authority over a red rule.
bool IsRedMastheadBand(const BandFacts& band);

// Returns whether it is the end of a paragraph over a rule: several lines as large as the body's, and full
// ones among them. More lines are none of a running head either: there stands who has written a letter.
bool IsEndOfText(const BandFacts& band);

// Returns whether its words are spread over a rule like the column heads of a table, with the columns going
// on below.
bool IsSpreadTextBand(const BandFacts& band);

// Returns whether it holds the titles of a table whose first rule runs below them.
bool HoldsTitlesAboveRules(const BandFacts& band);

}  // namespace layout
