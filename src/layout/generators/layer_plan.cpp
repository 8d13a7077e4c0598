/*
 * Builds the layers that are to replace a section and hands them to its recipe in one step. Add
 * collects them and remembers a failure instead of reporting it, and Apply checks for that before
 * it touches the recipe. The stack helpers sort elements by their place around a box and make one
 * layer for each part that has any.
 */
#include "layout/generators/layer_plan.h"

#include <cassert>

#include "layout/elements/layers/section_layers.h"
#include "layout/generators/recipe_layers.h"

namespace layout {
namespace {

// Compares sorted pointers, so an element that is missing, foreign or planned twice makes the
// lists differ. Used only in an assertion, which release builds may drop.
[[maybe_unused]] bool HoldEachElementOnce(const LayerList& layers, ElementSpan elements) {
  ElementList planned, present(elements.begin(), elements.end());
  for (const LayerRef& layer : layers) {
    planned.insert(planned.end(), layer->elements.begin(), layer->elements.end());
  }
  std::ranges::sort(planned);
  std::ranges::sort(present);
  return planned == present;
}

}  // namespace

CJXQDFLR_SectRecipeLayer& LayerPlan::Add(ElementSpan elements) {
  LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(attempt_.recipe, elements);
  if (!layer) {
    failed_ = true;
    // An empty layer stands in, so that callers can go on setting attributes on the result; the
    // flag keeps it out of the recipe.
    layer = MakeCounted<CJXQDFLR_SectRecipeLayer>(&attempt_.recipe);
  }
  layers_.push_back(std::move(layer));
  return *layers_.back();
}

CJXQDFLR_SectRecipeLayer& LayerPlan::AddSettled(ElementSpan elements, StructureType type) {
  CJXQDFLR_SectRecipeLayer& layer = Add(elements);
  layer.type = type;
  layer.keep = false;
  return layer;
}

bool LayerPlan::Apply(LayerOrder order) {
  if (failed_ || layers_.empty()) return false;
  assert(HoldEachElementOnce(layers_, attempt_.elements()));
  if (order == LayerOrder::kPaintedIfWhole) SortProjectionsBySingleRange(layers_);
  // This empties the list, so a second call returns false.
  AttachLayersToRecipe(attempt_.recipe, layers_, order == LayerOrder::kPainted);
  return true;
}

bool SplitIntoStack(Attempt& attempt, std::initializer_list<ElementSpan> from_top) {
  LayerPlan plan(attempt);
  int count = 0;
  for (const ElementSpan part : from_top) {
    // Only parts with elements use up a number: without anything above, the box gets row 0 and
    // what follows it row 1.
    if (!part.empty())
      plan.Add(part).attributes.SetAttr(attr::kRowColSpan, {.rows = CJXQDFLR_IntRange::At(count++)});
  }
  if (!plan.Apply(LayerOrder::kAsAdded)) return false;
  attempt.recipe.contents_kind = ContentsKind::kStacked;
  return true;
}

std::optional<StackedParts> FindStackedParts(ElementSpan elements, const CJXQDFLR_Rect& box) {
  constexpr float kTolerance = 2;  // points
  StackedParts parts;
  const CJXQDFLR_Rect around = box.Inflated(kTolerance, kTolerance);
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect extent = BoxOf(*element);
    // Tested first, since a thin element at the rim would also pass as above or below. For a box
    // from 100 to 300, one from 299 to 320 is above, and one from 150 to 400 ends the search.
    if (around.Contains(extent)) {
      parts.inside.push_back(element);
    } else if (extent.bottom > box.top - kTolerance) {
      parts.above.push_back(element);
    } else if (extent.top < box.bottom + kTolerance) {
      parts.below.push_back(element);
    } else {
      return std::nullopt;
    }
  }
  return parts;
}

}  // namespace layout
