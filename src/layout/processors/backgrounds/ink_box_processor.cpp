/*
 * Walks the tree below the result root as a single stage and replaces the boxes of figure and
 * decoration leaves by those of their ink.
 */
#include "layout/processors/backgrounds/ink_box_processor.h"

#include "layout/elements/ink/element_ink.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {
namespace {

void UpdateBoxesBelow(CJXQDFLR_StructureElement& element) {
  // Leaves with 3000 content elements or more keep their box, which bounds the cost of finding
  // ink.
  constexpr size_t kTooManyToRender = 3000;
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (!child->IsLeaf()) {
      UpdateBoxesBelow(*child);
    } else if ((child->Is(StructureType::kFigure) || child->Is(StructureType::kDecoration)) &&
               Content(*child).size() < kTooManyToRender) {
      // A leaf for which no ink box is found keeps the box it had.
      if (const std::optional<CJXQDFLR_Rect> ink = GetStructureElementInkBox(*child)) child->SetRect(*ink);
    }
  }
}

}  // namespace

Status CJXQDFLR_BBoxProcessor::Run(IJXQDFLR_CallBack* callback) {
  return RunStages(state_->cursor, {[&] {
                     if (context().result_root) UpdateBoxesBelow(*context().result_root);
                   }},
                   callback);
}

}  // namespace layout
