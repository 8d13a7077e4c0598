#pragma once

#include "layout/generators/backgrounds/element_stack.h"

namespace layout {

// A hatching or dot screen takes in the few strokes of it that were sorted elsewhere, if all together are one
// block as large as the section.
void AbsorbIntoPatternLayer(ElementStack& stack, float cell);

}  // namespace layout
