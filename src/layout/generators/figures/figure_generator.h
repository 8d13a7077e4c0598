#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Drawings and pictures with what belongs to them. It does not tell them apart yet: everything is handed on,
// so that the section falls into its components.
class CJXQDFLR_FigureGenerator final : public IJXQDFLR_RecipeGenerator {
 public:
  bool Run(Attempt& attempt) override;
  bool EmitLayers(LayerList& candidates) override;

 private:
  LayerList layers_;
};

}  // namespace layout
