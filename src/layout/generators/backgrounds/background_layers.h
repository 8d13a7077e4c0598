#pragma once

#include "layout/generators/backgrounds/element_stack.h"
#include "layout/generators/cascade.h"

namespace layout {

// Replaces the section by up to three layers: the ground, with its colour and whether it lies behind the rest
// or in front of it, what is under it, and what is above. False, and the recipe is as it was, when one cannot
// be made. `known_color` is 0 when the ground's colour is still to be found out.
bool EmitGround(Attempt& attempt, ElementStack stack, GroundSearch search, Argb known_color = 0);

}  // namespace layout
