/*
 * Decides into which layers a leaf block falls and has BuildSection turn them into elements.
 * Recognize leaves the block and its recipe in members, and Build works from these, so it belongs
 * right after a Recognize that returned true.
 */
#include "layout/processors/separate/section_recognizer.h"

#include "layout/elements/layers/section_layers.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/component_extractor.h"
#include "layout/generators/component_projection.h"
#include "layout/processors/separate/layer_merging.h"
#include "layout/processors/separate/section_building.h"

namespace layout {
namespace {

// The regions that hang together in the picture. When all does, the generators' candidates take their place.
LayerList FindRegions(const CJXQDFLR_SectRecipe& recipe, const LayerList& candidates) {
  LayerList regions = SplitBitmapIntoConnectedLayers(*recipe.bitmap);
  // Merged before the count, so that regions nested in one another do not pass for separate parts.
  MergeNestedLayers(regions);
  return regions.size() == 1 && !candidates.empty() ? candidates : regions;
}

LayerList SplitIntoComponents(Attempt& attempt, const LayerList& layers) {
  LayerList components;
  for (const LayerRef& layer : layers) {
    // A layer for which the extractor gives no result stays whole.
    const std::optional<LayerList> parts = CJXQDFLR_ComponentExtractor::Run(attempt, layer);
    if (parts) {
      components.insert(components.end(), parts->begin(), parts->end());
    } else {
      components.push_back(layer);
    }
  }
  return components;
}

}  // namespace

bool CJXQDFLR_SectionRecognizer::Recognize(CJXQDFLR_StructureElement& block) {
  if (!block.IsLeaf() || Content(block).empty()) return false;
  // A crafted block that sheds one element after the other would be looked at again and again.
  if (!context_.budget.Spend(std::ssize(Content(block)))) return false;
  block_ = &block;
  recipe_ = MakeSectionRecipe(block);
  if (!recipe_) return false;

  LayerList candidates;
  Attempt attempt(block, *recipe_, candidates);
  // Accepted without candidates, the recipe stays as the generators left it; Build refuses it if
  // it has no layers.
  if (CJXQDFLR_RecipeGenerator::Run(attempt) && candidates.empty()) return true;

  LayerList layers = candidates;
  if (recipe_->extract_components) {
    layers = SplitIntoComponents(attempt, FindRegions(*recipe_, candidates));
    // Fewer than two parts would not divide the block. The test is repeated below because merging
    // can bring the number down again.
    if (layers.size() < 2) return false;
    MergeLikeLayers(attempt, layers);
    CJXQDFLR_ComponentProjection::Run(attempt, layers);
  }
  if (layers.size() < 2) return false;
  NoteDecision(context_, "parts that stand apart");
  // Layers may have been made along the way, so each is tied to this recipe before the recipe
  // takes the list.
  for (const LayerRef& layer : layers) layer->SetRecipe(recipe_.Get());
  recipe_->layers = std::move(layers);
  return true;
}

bool CJXQDFLR_SectionRecognizer::Build() {
  return recipe_ && !recipe_->layers.empty() && BuildSection(*block_, *recipe_, output_);
}

}  // namespace layout
