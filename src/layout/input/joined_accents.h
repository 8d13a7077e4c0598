#pragma once

#include "layout/framework/fwd.h"

namespace layout {

// Gives the letters of the page the accents that were painted as glyphs of their own. Runs before there are
// any elements.
void JoinAccents(CJXQDFLR_RecognizeContext& context);

}  // namespace layout
