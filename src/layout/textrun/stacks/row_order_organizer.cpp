/*
 * Splits a line that holds nothing but one stack of two rows: the upper row stays in the given
 * line, and the lower one goes into a new line right after it.
 */
#include "layout/textrun/stacks/row_order_organizer.h"

#include "layout/elements/tree/tree_edit.h"

namespace layout {

void CJXQDFLR_TextRun_RowOrderOrganizer::Process(LineEdit& line) {
  if (line.children.size() != 1 || !line.decorations.empty() || !line.element.GetOwner()) return;
  CJXQDFLR_StructureElement& stack = *line.children[0];
  if (stack.GetContentsKind() != ContentsKind::kStacked || Children(stack).size() != 2 ||
      stack.Is(StructureType::kRuby) || stack.Is(StructureType::kWarichu)) {
    return;
  }
  // The rows leave the stack first, so that it no longer holds them when it is retired.
  const StructureList rows = TakeChildren(stack);
  Retire(stack);
  line.children = {rows[0]};
  CJXQDFLR_StructureElement& second = NewGroup(line.context(), StructureType::kLine, {rows[1]},
                                               ContentsKind::kFlow, line.element.GetOrientation());
  ChildEdit(*line.element.GetOwner()).InsertAfter(line.element, second);
}

}  // namespace layout
