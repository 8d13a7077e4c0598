#pragma once

// Where the painting order says nothing about what lies over what, elements are sorted by what they are.

#include "layout/elements/fwd.h"
#include "layout/generators/backgrounds/element_stack.h"

namespace layout {

// Areas before rules before text, and large ones before small ones; then, among those like the first, what
// has its colour. In long lists, what clearly covers another element still comes after it.
void OrderCandidatesForBackground(ElementList& elements, GroundSearch search);

}  // namespace layout
