#pragma once

#include "layout/generators/covers/bands.h"

namespace layout::covers {

// Looks at the covers again and again until they all hold: each group lies across a gap between columns, on
// no other graphic and over no rules. False when none is left, or no columns are.
bool VerifyCovers(CoverContext& context);

// Gives up a cover that holds the text painted after it: it is a panel or a frame, hence content. Does so for
// one run of text only, and returns whether there was one.
bool ReleaseTextBoxCovers(CoverContext& context);

}  // namespace layout::covers
