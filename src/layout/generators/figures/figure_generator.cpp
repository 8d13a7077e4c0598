#include "layout/generators/figures/figure_generator.h"

#include "layout/elements/layers/section_layers.h"

namespace layout {

bool CJXQDFLR_FigureGenerator::Run(Attempt& attempt) {
  if (LayerRef all = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(attempt.recipe, attempt.elements())) {
    layers_.push_back(std::move(all));
  }
  return EmitLayers(attempt.candidates);
}

bool CJXQDFLR_FigureGenerator::EmitLayers(LayerList& candidates) {
  candidates.insert(candidates.end(), layers_.begin(), layers_.end());
  return false;
}

}  // namespace layout
