// Decides by the counted characters which way the runs, and then the whole line, are read.

#include <ranges>

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

// Those of a run in the order of the page become those of its own order. None when nothing decides.
PageDirection VoteDirection(CJXQDFLR_StructureElement& element) {
  const ContentsKind kind = element.GetContentsKind();
  if (kind != ContentsKind::kTextRun && kind != ContentsKind::kFlow) return PageDirection::kNone;

  PageDirection direction = PageDirection::kNone;
  const bool is_drawn = element.Is(StructureType::kActualText) && element.FindPartList();
  if (is_drawn) {
    for (const char16_t c : element.FindPartList()->CollectEntryTexts()) {
      direction = CharOrientationCode(c);
      if (direction != PageDirection::kNone) break;
    }
  } else if (element.IsLeaf()) {
    for (const CJXQDFLR_ContentElement* content : Content(element)) {
      direction = DirectionOf(*content);
      if (direction != PageDirection::kNone) break;
    }
  } else {
    int balance = 0;
    for (CJXQDFLR_StructureElement* child : Children(element)) {
      const PageDirection vote = VoteDirection(*child);
      balance += vote == PageDirection::kLeft ? 1 : vote == PageDirection::kRight ? -1 : 0;
    }
    if (balance != 0) direction = balance > 0 ? PageDirection::kLeft : PageDirection::kRight;
  }
  if (direction == PageDirection::kNone || (direction == PageDirection::kLeft) == IsReadLeftwards(element)) {
    return direction;
  }

  const BlockOrientation orientation = MakeBlockOrientation(element.GetOrientation(), direction);
  if (is_drawn && element.IsLeaf()) {
    const std::vector<CJXQDFLR_ElementPart> parts = element.GetPartList().parts();
    element.GetPartList().Clear();
    for (const CJXQDFLR_ElementPart& part : parts | std::views::reverse) element.GetPartList().Add(part);
    ApplyBlockOrientation(element, orientation);
  } else if (element.IsLeaf()) {
    ElementList content(Content(element).rbegin(), Content(element).rend());
    element.GetContents().SetChildren(std::move(content), kind, orientation);
  } else {
    StructureList children(MainChildren(element).rbegin(), MainChildren(element).rend());
    element.GetContents().SetStructureChildren(std::move(children), kind, orientation);
  }
  return direction;
}

}  // namespace

void DecideContainerDirection(LineEdit& line, const DirectionCounts& counts) {
  for (CJXQDFLR_StructureElement* child : line.children) VoteDirection(*child);
  const bool is_leftwards = 2 * counts.right_to_left > counts.examined;
  if (is_leftwards == IsReadLeftwards(line.element)) return;

  const BlockOrientation orientation = MakeBlockOrientation(
      line.element.GetOrientation(), is_leftwards ? PageDirection::kLeft : PageDirection::kRight);
  ApplyBlockOrientation(line.element, orientation);
  SortElementsByOrientation(line.children, line.FrameOf(line.element), kLineStart);
  if (is_leftwards) ReorderRightToLeftContainer(line);
}

}  // namespace layout
