#pragma once

#include "layout/elements/element_access.h"
#include "layout/generators/backgrounds/element_stack.h"

namespace layout {

// Two ways to sort a section of which something is known already. The ground is what has about that colour,
// or what such things hide or touch:
ElementStack SplitByColor(ElementSpan elements, Argb color);
// or simply all that is no text:
ElementStack SplitByKind(ElementSpan elements);

}  // namespace layout
