/*
 * Groups the elements of text lines into new elements that belong to the block. The lines' own
 * elements become children of a fresh group, the inline direction of that group is reconciled, and
 * the answer settles its alignment. PlainGroup does this for children it is handed and marks no
 * lines, whereas the two functions that take a range of lines also mark it as taken. UniteElements
 * instead merges elements that exist already.
 */
#include "layout/paragraph/types/line_elements.h"

#include "layout/elements/tree/structure_split.h"
#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

StructureList ElementsOf(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines) {
  StructureList elements;
  for (int i = lines.begin; i < lines.end; ++i) elements.push_back(block.lines[i]->element);
  return elements;
}

CJXQDFLR_StructureElement& NewInBlock(CJXQDFLR_TextBlockProcessorState& block, StructureType type,
                                      StructureList children) {
  CJXQDFLR_StructureElement& element =
      NewGroup(*block.context, type, std::move(children), ContentsKind::kFlow, block.frame.orientation());
  element.SetOwner(block.element);
  return element;
}

// StoreChildren gets one complete list, so the target's present children are copied first and the
// moved ones go behind them. The source has given up its children before it is retired.
void MoveChildrenInto(CJXQDFLR_StructureElement& target, CJXQDFLR_StructureElement& source) {
  StructureList children(MainChildren(target).begin(), MainChildren(target).end());
  const StructureList moved = TakeChildren(source);
  children.insert(children.end(), moved.begin(), moved.end());
  StoreChildren(target, std::move(children));
  Retire(source);
}

}  // namespace

CJXQDFLR_StructureElement& ElementFromLines(CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines,
                                            LineAlignment alignment, StructureType type) {
  CJXQDFLR_StructureElement& element = NewInBlock(block, type, ElementsOf(block, lines));
  block.MarkLinesTaken(lines);

  const bool is_turned = ReconcileInlineDirection(element);
  // The direction is known once the group exists, so the alignment is corrected this late. Values
  // other than kEnd stay as the caller gave them.
  if (is_turned && alignment == LineAlignment::kEnd) alignment = LineAlignment::kStart;
  element.SetAttr(attr::kLineAlignment, alignment);
  return element;
}

CJXQDFLR_StructureElement& PlainElementFromLines(CJXQDFLR_TextBlockProcessorState& block,
                                                 CJXQDFLR_IntRange lines, StructureType type) {
  block.MarkLinesTaken(lines);
  return PlainGroup(block, ElementsOf(block, lines), type);
}

CJXQDFLR_StructureElement& PlainGroup(CJXQDFLR_TextBlockProcessorState& block, StructureList children,
                                      StructureType type) {
  CJXQDFLR_StructureElement& element = NewInBlock(block, type, std::move(children));
  const bool is_turned = ReconcileInlineDirection(element);
  element.SetAttr(attr::kLineAlignment, is_turned ? LineAlignment::kEnd : LineAlignment::kStart);
  return element;
}

CJXQDFLR_StructureElement* UniteElements(const StructureList& elements) {
  // Starts at the second element, so a list of one comes back unchanged.
  for (size_t i = 1; i < elements.size(); ++i) MoveChildrenInto(*elements.front(), *elements[i]);
  return elements.empty() ? nullptr : elements.front();
}

}  // namespace layout
