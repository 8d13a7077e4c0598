/*
 * Marks stacks of two or more rows of similar height as warichu, if they hold Chinese or Japanese
 * text and no signs of a formula. A reading above its word can meet these conditions too, so the
 * ruby organizer has to run first; what it has marked is refused here. Rows are turned into plain
 * text runs or flows before the stack gets its type.
 */
#include "layout/textrun/stacks/warichu_organizer.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/stacks/stacks.h"

namespace layout {
namespace {

// Stacked formulas hold signs that no note has.
bool IsPlainNote(const CJXQDFLR_StructureElement& stack) {
  const ElementList content = GetContentElementsDeep(stack);
  return std::ranges::all_of(content, [](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    // A graphic anywhere in the stack rules out a note.
    if (!text) return false;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      if (text->GetCharCode(i) != -1 &&
          GetCharClass(text->GetCharCodePoint(i)) == base::CharClass::MathSymbol) {
        return false;
      }
    }
    return true;
  });
}

bool IsWarichuStack(const Stack& stack) {
  // The highest row may be just twice the lowest: 10 and 20 pass, 10 and 30 do not.
  constexpr float kSimilar = 2;
  if (stack.rows.size() < 2 || !HoldsChineseOrJapanese(stack) || IsInsideRubyOrWarichu(stack.element) ||
      !IsPlainNote(stack.element))
    return false;
  float highest = stack.rows[0].height, lowest = highest;
  for (const StackRow& row : stack.rows) {
    if (row.height > highest) highest = row.height;
    if (row.height < lowest) lowest = row.height;
  }
  return !(highest > kSimilar * lowest);
}

void MakeWarichu(const Stack& stack) {
  for (const StackRow& row : stack.rows) {
    CJXQDFLR_StructureElement& element = *row.element;
    element.SetType(StructureType::kWarichuText);
    // A row with content of its own becomes a text run; one with elements below it keeps them, in
    // a flow.
    if (element.IsLeaf()) {
      if (element.GetContentsKind() == ContentsKind::kTextRun) continue;
      element.GetContents().SetChildren(TakeContentElements(element), ContentsKind::kTextRun,
                                        element.GetOrientation());
    } else {
      element.GetContents().SetStructureChildren(TakeChildren(element), ContentsKind::kFlow,
                                                 element.GetOrientation());
    }
  }
  // The walk goes on into the rows after this, and stacks within them are then refused as standing
  // inside a warichu.
  stack.element.SetType(StructureType::kWarichu);
}

}  // namespace

void CJXQDFLR_TextRun_WarichuOrganizer::Process(LineEdit& line) {
  ForEachStack(line, [](const Stack& stack) {
    if (IsWarichuStack(stack)) MakeWarichu(stack);
  });
}

}  // namespace layout
