#pragma once

#include "layout/elements/layers/section_recipe.h"
#include "layout/processors/separate/separate_recognizer.h"

namespace layout {

// Finds out what a block of content elements is. The generators look at its picture; where they cannot tell,
// the block falls into the regions that hang together in the picture. Every layer that comes of it becomes an
// element.
class CJXQDFLR_SectionRecognizer final : public CJXQDFLR_SeparateRecognizer {
 public:
  using CJXQDFLR_SeparateRecognizer::CJXQDFLR_SeparateRecognizer;

  bool Recognize(CJXQDFLR_StructureElement& block) override;
  bool Build() override;

 private:
  CJXQDFLR_StructureElement* block_ = nullptr;
  RecipeRef recipe_;
};

}  // namespace layout
