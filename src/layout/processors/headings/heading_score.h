#pragma once

// How much does a block look like the title of its document, and can it be one?

#include "layout/processors/headings/heading_blocks.h"

namespace layout {

// Scores in points of type size, with something added or taken off for place and emphasis. 0 for what is no
// text. `index` is that of a block of the page; a likely one stands where titles stand.
float ScoreHeadingCandidate(const HeadingPage& page, int index, bool is_likely);

// The mean type size of all lines.
float MeanLineSize(const HeadingPage& page);

// Returns whether the block may be the title in what surrounds it. `line_size` is the page's mean.
bool VerifyHeadingCandidate(const HeadingPage& page, int index, float line_size);

}  // namespace layout
