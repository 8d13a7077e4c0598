#pragma once

// What the search for a ground would like to know first.

#include "layout/generators/cascade.h"

namespace layout {

// The colour of a section that graphics of one colour fill without gaps, with all text in sight; 0 without
// one.
Argb ProbeBackgroundColor(const Attempt& attempt);
// Returns whether graphics without text fill the section, or a dense pattern of rules does.
bool IsFilledBackgroundRegion(const Attempt& attempt);

// Tells of sections that are hardly higher or wider than a line of text whether they hold nothing but that
// line with its highlight or underline.
bool IsMerelyDecoratedLine(const Attempt& attempt);

}  // namespace layout
