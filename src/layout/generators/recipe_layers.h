#pragma once

// Lists of layers on their way into the recipe of a section, and what belongs to each layer meanwhile.

#include <unordered_map>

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

// The elements that a generator has assigned to each layer while it regroups them. Asking about a layer that
// has never been stored makes an empty entry for it.
class CJXQDFLR_RecipeLayerContainer {
 public:
  struct Entry {
    ElementList elements;
    CJXQDFLR_Rect box;  // null until asked for
  };

  Entry& FindOrAdd(const LayerRef& layer);
  void SetElements(const LayerRef& layer, ElementList elements);
  // Gives `into` the elements of `from` too, which keeps its own.
  void Combine(const LayerRef& into, const LayerRef& from);
  void Remove(const LayerRef& layer) { entries_.erase(layer.Get()); }
  void RemoveAll(const LayerList& layers);
  void Clear() { entries_.clear(); }

  // Returns the layer's own content box, or else that of its elements.
  const CJXQDFLR_Rect& GetBBox(const LayerRef& layer);
  ElementList CollectElements(const LayerList& layers);

 private:
  struct Stored {
    LayerRef layer;  // keeps the address from being used again
    Entry entry;
  };

  std::unordered_map<const CJXQDFLR_SectRecipeLayer*, Stored> entries_;
};

}  // namespace layout
