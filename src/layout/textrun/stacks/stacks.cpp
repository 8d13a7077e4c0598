/*
 * Finds the stacks in a line and tells which scripts their rows hold. The walk goes down from the
 * children of the line, measures the rows of a stack, hands it to the visitor and then goes on
 * into its rows. The organizers decide by these facts and by the types of the elements around a
 * stack.
 */
#include "layout/textrun/stacks/stacks.h"

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

int ContentOfCharacter(char32_t c) {
  // No bit at all: a row "A4" has content 0 and so passes HasOnly whatever scripts are allowed.
  if (base::IsAsciiLetterOrDigit(c)) return 0;
  switch (GetUnicodeScript(c)) {
    case base::Script::Common:
      return kCommonCharacters;
    case base::Script::Latin:
      return kLatin;
    case base::Script::Hiragana:
    case base::Script::Katakana:
      return kKana;
    case base::Script::Han:
      return kHan;
    default:
      return kOtherScripts;
  }
}

int ContentOfRow(const CJXQDFLR_StructureElement& row) {
  // This bit makes HasOnly fail unless the caller allows it explicitly, so such a row does not
  // pass for text in a script.
  if (row.GetContentsKind() != ContentsKind::kTextRun || Content(row).empty()) return kNoPlainText;
  int content = 0;
  for (const CJXQDFLR_ContentElement* element : Content(row)) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) return kNoPlainText;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      if (text->GetCharCode(i) != -1) content |= ContentOfCharacter(text->GetCharCodePoint(i));
    }
  }
  return content;
}

void VisitStacksIn(const LineEdit& line, CJXQDFLR_StructureElement& element,
                   base::FunctionRef<void(const Stack&)> visit) {
  switch (element.GetContentsKind()) {
    case ContentsKind::kStacked: {
      Stack stack{element, {}};
      for (CJXQDFLR_StructureElement* row : Children(element)) {
        stack.rows.push_back({row, line.Along(*row), line.Across(*row).Length(), ContentOfRow(*row)});
      }
      // The visit comes before the walk into the rows, so a stack inside another already sees the
      // type that the visitor gave the outer one.
      visit(stack);
      break;
    }
    case ContentsKind::kFlow:
    case ContentsKind::kComposed:
    case ContentsKind::kSideBySide:
      break;
    // Other kinds, such as text runs, are not searched for stacks.
    default:
      return;
  }
  for (CJXQDFLR_StructureElement* child : Children(element)) VisitStacksIn(line, *child, visit);
}

}  // namespace

void ForEachStack(const LineEdit& line, base::FunctionRef<void(const Stack&)> visit) {
  for (CJXQDFLR_StructureElement* child : line.children) VisitStacksIn(line, *child, visit);
}

bool HoldsChineseOrJapanese(const Stack& stack) {
  // Looks through all levels below the stack, so a character in a nested row counts as well.
  return std::ranges::any_of(
      GetContentElementsDeep(stack.element), [](const CJXQDFLR_ContentElement* element) {
        return element->IsText() && std::ranges::any_of(element->GetText(), [](char16_t c) {
                 return (ContentOfCharacter(c) & (kKana | kHan)) != 0;
               });
      });
}

bool IsInsideRubyOrWarichu(const CJXQDFLR_StructureElement& element) {
  // Begins with the element itself and ends at the nearest line, whose own type is not looked at.
  for (const CJXQDFLR_StructureElement* around = &element; around && !around->Is(StructureType::kLine);
       around = around->GetOwner()) {
    // Relies on the order of the enum: the types of ruby and warichu must lie together between
    // these two.
    if (around->GetType() >= StructureType::kRuby &&
        around->GetType() <= StructureType::kWarichuPunctuation) {
      return true;
    }
  }
  return false;
}

}  // namespace layout
