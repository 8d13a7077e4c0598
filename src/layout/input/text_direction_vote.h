#pragma once

#include "layout/framework/fwd.h"

namespace layout {

// The clockwise quarter turns to add to the context's rotation for most of the page's text to run level; 0
// when no direction wins clearly. It reads the context's object links.
int VoteOnTextDirection(CJXQDFLR_RecognizeContext& context);

}  // namespace layout
