#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Joins layers of one class, such as the lines of a drawing or the words beside it, as long as there are many
// layers and nothing of another class lies between the two.
void MergeLikeLayers(Attempt& attempt, LayerList& layers);

}  // namespace layout
