#include "layout/generators/recipe_layers.h"

#include <algorithm>

#include "layout/elements/element_access.h"

namespace layout {

bool LayerPrecedesByIndexRanges(const LayerRef& a, const LayerRef& b) {
  const CJXQDFLR_IntRangeSet &first = a->index_ranges(), &second = b->index_ranges();
  if (first.IsEmpty() || second.IsEmpty()) return !first.IsEmpty() && second.IsEmpty();
  for (int i = 0; i < std::min(first.Count(), second.Count()); ++i) {
    if (first.At(i) != second.At(i)) return first.At(i).Less(second.At(i));
  }
  return first.Count() < second.Count();
}

int GetLayerFirstRow(const CJXQDFLR_SectRecipeLayer& layer) {
  const CellSpan* span = layer.attributes.FindAttr(attr::kRowColSpan);
  return span && !span->rows.IsEmpty() ? span->rows.begin : -1;
}

bool LayerPrecedesByFirstRow(const LayerRef& a, const LayerRef& b) {
  const int first = GetLayerFirstRow(*a), second = GetLayerFirstRow(*b);
  if ((first >= 0) != (second >= 0)) return first >= 0;
  return first >= 0 && first != second ? first < second : LayerPrecedesByIndexRanges(a, b);
}

void SortLayersByIndexRanges(LayerList& layers) {
  std::ranges::stable_sort(layers, LayerPrecedesByIndexRanges);
}

void SortLayersByFirstRow(LayerList& layers) { std::ranges::stable_sort(layers, LayerPrecedesByFirstRow); }

void AttachLayersToRecipe(CJXQDFLR_SectRecipe& recipe, LayerList& layers, bool sort_first) {
  if (sort_first) SortLayersByIndexRanges(layers);
  for (const LayerRef& layer : layers) layer->SetRecipe(&recipe);
  recipe.layers = std::exchange(layers, {});
}

}  // namespace layout
