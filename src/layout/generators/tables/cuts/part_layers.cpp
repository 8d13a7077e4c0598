/*
 * Turns lists of elements into layers of a section's recipe, and edits the section only after the
 * checks have passed.
 */
#include "layout/generators/tables/cuts/part_layers.h"

#include "layout/elements/layers/section_layers.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/recipe_layers.h"
#include "layout/generators/tables/element_checks.h"

namespace layout {

bool ReplaceSectionByParts(TableRegion& region, std::span<const ElementList> parts,
                           std::span<const TextCut> cuts) {
  const auto count = std::ranges::count_if(parts, [](const ElementList& part) { return !part.empty(); });
  LayerList layers = CreateRecipeLayersForGroups(region.recipe(), parts);
  if (count < 2 || std::ssize(layers) != count) return false;
  // The whole texts give way to their pieces before the layers are attached, as the parts already
  // hold the pieces.
  if (!cuts.empty()) StoreChildren(region.section(), ReplaceByPieces(Content(region.section()), cuts));
  SortLayersInReadingOrder(layers);
  AttachLayersToRecipe(region.recipe(), layers, /*sort_first=*/false);
  return true;
}

}  // namespace layout
