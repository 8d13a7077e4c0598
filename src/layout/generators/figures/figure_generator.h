#pragma once

#include <optional>

#include "layout/generators/cascade.h"
#include "layout/generators/figures/figure_parts.h"

namespace layout {

// Drawings and pictures with what belongs to them. Comes last: what reaches it has graphics, and is no table,
// no columns and no running text.
//
//   a chart over its caption  ->  [chart with its labels] [caption]
//
// A section that is nothing but a drawing becomes a figure. Of any other, the parts are looked into further.
class CJXQDFLR_FigureGenerator final : public IJXQDFLR_RecipeGenerator {
 public:
  bool Run(Attempt& attempt) override;
  // The whole section stays a candidate when it does not fall apart.
  bool EmitLayers(LayerList& candidates) override;

 private:
  bool BuildLayers();
  bool HasTooManyComponents() const;
  bool EmitCrowdedLayers();
  bool EmitFigureOnlyLayers();
  bool EmitRuledLayers();
  bool EmitComponentLayers();
  bool EmitTwoLayerSplit();

  std::optional<FigureParts> parts_;
  bool had_tables_ = false;
};

}  // namespace layout
