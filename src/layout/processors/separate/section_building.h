#pragma once

#include "layout/elements/layers/section_recipe.h"

namespace layout {

// Makes an element for each layer of the recipe, and moves the content of the block into them. Appends to
// `output` what has to be recognised further. A block that is empty afterwards has left the tree.
bool BuildSection(CJXQDFLR_StructureElement& block, const CJXQDFLR_SectRecipe& recipe, StructureList& output);

}  // namespace layout
