#include "layout/paragraph/types/line_elements.h"

#include "layout/elements/tree/structure_split.h"
#include "layout/elements/tree/tree_edit.h"

namespace layout {

CJXQDFLR_StructureElement& ElementFromLines(CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines,
                                            LineAlignment alignment, StructureType type) {
  StructureList children;
  for (int i = lines.begin; i < lines.end; ++i) children.push_back(block.lines[i]->element);
  CJXQDFLR_StructureElement& element =
      NewGroup(*block.context, type, std::move(children), ContentsKind::kFlow, block.frame.orientation());
  element.SetOwner(block.element);
  block.MarkLinesTaken(lines);

  const bool is_turned = ReconcileInlineDirection(element);
  if (is_turned && alignment == LineAlignment::kEnd) alignment = LineAlignment::kStart;
  element.SetAttr(attr::kLineAlignment, alignment);
  return element;
}

}  // namespace layout
