// Marks the Mongolian text of vertical lines as read from the left.

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Gives the direction a block states for its own lines; comparing section, line and child by it
// decides which of them have to be turned.
WritingDirection DirectionOfLines(const Element& element) {
  return element.GetOrientation().GetWritingDirection();
}

// Replaces only the writing direction and hands the current rotation back, so a turned block stays
// turned.
void ReadFromTheLeft(Element& element) {
  ApplyBlockOrientation(element,
                        {element.GetOrientation().GetRotation(), WritingDirection::kVerticalLeftToRight});
}

// Cuts each text of the run wherever Mongolian and other characters meet, so that no piece mixes
// the two. What is not text passes through in its place, which keeps the order of the content.
void SplitTextAtMongolianBoundary(Element& run) {
  ElementList content;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) {
      content.push_back(element);
      continue;
    }
    std::vector<int> places;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    bool is_mongolian = IsMongolianChar(text->GetCharCodePoint(range.begin));
    for (int index = range.begin + 1; index < range.end; ++index) {
      // A character with code -1 never starts a new piece but stays with the one before it. With
      // Mongolian at 0 to 2, code -1 at 3 and Latin from 4, the only cut is at 4.
      if (text->GetCharCode(index) == -1 || IsMongolianChar(text->GetCharCodePoint(index)) == is_mongolian) {
        continue;
      }
      is_mongolian = !is_mongolian;
      places.push_back(index);
    }
    const ElementList pieces = CutTextAt(*text, places);
    content.insert(content.end(), pieces.begin(), pieces.end());
  }
  // A higher count is the sign that some text was cut; otherwise the run keeps the children it
  // has.
  if (content.size() > Content(run).size()) StoreChildren(run, std::move(content));
}

void SplitMongolianRuns(LineEdit& line, Element& element) {
  if (!element.IsLeaf()) {
    // Walks over a copy, because the recursion may cut the very children that are being visited.
    const StructureList children(Children(element).begin(), Children(element).end());
    for (Element* child : children) SplitMongolianRuns(line, *child);
    return;
  }
  if (element.GetContentsKind() != ContentsKind::kTextRun || Content(element).empty()) return;
  // The texts are cut first, since the run itself can only be divided between whole elements.
  SplitTextAtMongolianBoundary(element);
  const auto is_other = [](const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b) {
    return a.IsText() != b.IsText() || IsMostlyMongolianElement(a) != IsMostlyMongolianElement(b);
  };
  const StructureList runs = line.CutBetween(
      element, [&](ElementSpan before, const auto& next) { return is_other(*before.back(), next); });
  for (Element* run : runs) {
    // After the cut all elements of a run are alike, so the first one speaks for the rest.
    if (IsMostlyMongolianElement(*Content(*run)[0])) ReadFromTheLeft(*run);
  }
}

}  // namespace

// Acts only on a line that reads from the right in a section that reads from the left. Its
// Mongolian parts are turned first, because the count that may turn the whole line relies on their
// new directions.
void OrganizeMongolianRuns(LineEdit& line) {
  constexpr float kLeastShare = 0.5f;
  const Element* section = line.element.GetOwner();
  if (!section || !section->Is(StructureType::kSection) ||
      DirectionOfLines(*section) != WritingDirection::kVerticalLeftToRight ||
      DirectionOfLines(line.element) != WritingDirection::kVerticalRightToLeft) {
    return;
  }
  for (Element* child : StructureList(line.children)) {
    if (!child->Is(StructureType::kDecoration) && !child->Is(StructureType::kActualText)) {
      SplitMongolianRuns(line, *child);
    }
  }

  int all = 0, from_the_left = 0;
  for (const Element* child : line.children) {
    if (child->GetContentsKind() != ContentsKind::kTextRun &&
        child->GetContentsKind() != ContentsKind::kFlow) {
      continue;
    }
    // Children weigh by the number of their items, so a long run outvotes several short ones.
    const int count = child->GetContents().Count();
    all += count;
    if (DirectionOfLines(*child) == WritingDirection::kVerticalLeftToRight) from_the_left += count;
  }
  // Half is enough: 3 of 6 items turn the line. Where nothing was counted, 0 >= 0 holds and it
  // turns as well.
  if (static_cast<float>(from_the_left) >= kLeastShare * static_cast<float>(all))
    ReadFromTheLeft(line.element);
}

}  // namespace layout
