#pragma once

// Lets the steps see a page level whose text is a few degrees askew, as scans are.

#include "layout/framework/recognize_context.h"

namespace layout {

// Must be called when the page has been turned upright, before its first element is made.
void LevelPage(CJXQDFLR_RecognizeContext& context);

// Ends it: the boxes of the tree become those of the page as it is.
void LayPageAskewAgain(CJXQDFLR_RecognizeContext& context);

}  // namespace layout
