/*
 * Orders layers and keeps track of their elements while they are regrouped. The comparisons put
 * layers without a key last and fall back from table rows to painting order. The container makes
 * entries on demand, and its boxes are worked out once and then kept, so code that changes
 * elements has to see to the box as well.
 */
#include "layout/generators/recipe_layers.h"

#include <algorithm>

#include "layout/elements/element_access.h"

namespace layout {

bool LayerPrecedesByIndexRanges(const LayerRef& a, const LayerRef& b) {
  const CJXQDFLR_IntRangeSet &first = a->index_ranges(), &second = b->index_ranges();
  if (first.IsEmpty() || second.IsEmpty()) return !first.IsEmpty() && second.IsEmpty();
  // The first range that differs decides. If one list is the beginning of the other, the shorter
  // goes first.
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
  // A layer with a row goes before one without. Equal rows, or none on either side, are left to
  // the painting order.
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
  // The exchange leaves the caller's list definitely empty, which a plain move would not promise.
  recipe.layers = std::exchange(layers, {});
}

CJXQDFLR_RecipeLayerContainer::Entry& CJXQDFLR_RecipeLayerContainer::FindOrAdd(const LayerRef& layer) {
  Stored& stored = entries_[layer.Get()];
  stored.layer = layer;
  return stored.entry;
}

void CJXQDFLR_RecipeLayerContainer::SetElements(const LayerRef& layer, ElementList elements) {
  // The empty box makes the next GetBBox work it out anew for the new elements.
  FindOrAdd(layer) = {std::move(elements), {}};
}

void CJXQDFLR_RecipeLayerContainer::Combine(const LayerRef& into, const LayerRef& from) {
  // A copy, so that combining a layer with itself does not insert a list into itself.
  const ElementList added = FindOrAdd(from).elements;
  ElementList& elements = FindOrAdd(into).elements;
  elements.insert(elements.end(), added.begin(), added.end());
  const CJXQDFLR_Rect box = GetBBox(from);
  // A box that was worked out earlier does not know of the added elements, so the two are united
  // explicitly.
  FindOrAdd(into).box = GetBBox(into).United(box);
}

void CJXQDFLR_RecipeLayerContainer::RemoveAll(const LayerList& layers) {
  for (const LayerRef& layer : layers) Remove(layer);
}

const CJXQDFLR_Rect& CJXQDFLR_RecipeLayerContainer::GetBBox(const LayerRef& layer) {
  Entry& entry = FindOrAdd(layer);
  // A box that is not empty is returned as it is, even if elements were added since. The reference
  // points into the entry and ends with it.
  if (entry.box.IsEmpty()) entry.box = layer->content_rect;
  if (entry.box.IsEmpty()) entry.box = BoxOf(entry.elements);
  return entry.box;
}

ElementList CJXQDFLR_RecipeLayerContainer::CollectElements(const LayerList& layers) {
  ElementList all;
  for (const LayerRef& layer : layers) {
    const ElementList& elements = FindOrAdd(layer).elements;
    all.insert(all.end(), elements.begin(), elements.end());
  }
  return all;
}

}  // namespace layout
