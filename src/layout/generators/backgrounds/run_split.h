#pragma once

#include <optional>

#include "layout/elements/element_access.h"
#include "layout/generators/backgrounds/element_stack.h"

namespace layout {

struct ChosenRun {
  CJXQDFLR_IntRange positions;  // in the list of elements
  // It is the ground of only a part of the section, which therefore need not lie all on it.
  bool is_panel_for_some_text = false;
};

// Sorts a section by its ground: what comes before the run, the run, what comes after it. What the ground
// hides, and what belongs to it, joins it. Before the columns, a run that does not suit the text is refused.
std::optional<ElementStack> SplitAtRun(ElementSpan elements, ChosenRun run, float cell, GroundSearch search);

}  // namespace layout
