#pragma once

// Lists of layers on their way into the recipe of a section.

#include "layout/elements/layers/section_recipe.h"

namespace layout {

// Both are strict weak orders; where they see no difference, the sorts keep the list's order.

// Orders by the page objects that belong to the layers, in painting order; layers without any come last.
bool LayerPrecedesByIndexRanges(const LayerRef& a, const LayerRef& b);
// Orders by table row or line first; layers without one come last.
bool LayerPrecedesByFirstRow(const LayerRef& a, const LayerRef& b);
// Returns -1 for a layer without a row.
int GetLayerFirstRow(const CJXQDFLR_SectRecipeLayer& layer);

void SortLayersByIndexRanges(LayerList& layers);
void SortLayersByFirstRow(LayerList& layers);

// The layers replace those of the recipe, and the list is empty afterwards.
void AttachLayersToRecipe(CJXQDFLR_SectRecipe& recipe, LayerList& layers, bool sort_first);

}  // namespace layout
