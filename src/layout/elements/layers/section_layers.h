#pragma once

// Makes the layers of a section, from elements or by cutting a picture, and works on lists of them. Lists
// hold no null layer.

#include "layout/elements/layers/connected_region.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/section_recipe.h"

namespace layout {

namespace CJXQDFLR_SectRecipeLayerRef {

// It shows and holds the elements. Null without any, and when the recipe's grid gets no bitmap.
LayerRef CreateForRecipe(const CJXQDFLR_SectRecipe& recipe, ElementSpan elements);

// These two have no recipe, and their offset counts in `source`. Null for a box that is empty, larger than
// the source, or begins before it.
LayerRef CreateFromBitmapRect(const KeyBitmap& source, const PixelRect& box);
// Takes only the listed pixels, and of each only some bits. Returns null without any.
LayerRef CreateFromBitmap(const KeyBitmap& source, std::span<const PixelPoint> pixels, const PixelRect& box,
                          Argb kept_bits = 0xFFFFFFFF);

}  // namespace CJXQDFLR_SectRecipeLayerRef

// ---- From elements

LayerList CreateRecipeLayersForGroups(const CJXQDFLR_SectRecipe& recipe, std::span<const ElementList> groups);
// One for each run of elements that were painted one after the other.
LayerList CreateRecipeLayersByIndexGroups(const CJXQDFLR_SectRecipe& recipe, ElementSpan elements);

// ---- From a picture. There are none if they would take absurdly much memory.

// One for each region of painted pixels, in the reading order of their first pixels.
LayerList SplitBitmapIntoConnectedLayers(const KeyBitmap& source);
// The same for the regions that `accept` grows among the pixels that `mask` has free at `level`. They are
// taken there.
LayerList SplitBitmapIntoRegionLayers(const KeyBitmap& source, const KeyBitmap& mask, PixelPairTest* accept,
                                      int level = 1, Argb kept_bits = 0xFFFFFFFF);
// One for each run along the orientation's lines, one pixel thick, in the order of the pixels.
LayerList SplitBitmapIntoRunLayers(const KeyBitmap& source, BlockOrientation orientation, PixelTest* accept);

// ---- Lists

// Takes what the layer contains out of `elements`. Both lists keep their order.
ElementList MoveElementsContainedInLayer(const CJXQDFLR_SectRecipeLayer& layer, ElementList& elements);

// Orders by painting order; returns false unless each is one run of it.
bool ProjectionRefLess(const LayerRef& a, const LayerRef& b);
// Brings the layers into painting order. Of several layers each must be one run of it; else it returns false,
// and changes nothing.
bool SortProjectionsBySingleRange(LayerList& layers);

// Folds each layer that lies on a blank part of another into that one's picture. True when there was any.
bool MergeNestedLayers(LayerList& layers);

}  // namespace layout
