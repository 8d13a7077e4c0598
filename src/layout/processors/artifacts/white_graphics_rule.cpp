// White drawings are the ground of a page, and nobody sees them; but one that was painted over text hides it,
// and stays.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {
namespace {

bool IsNearWhite(Argb color, const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& page) {
  constexpr float kMostOfPage = 0.8f, kStrict = 18;
  // A ground that covers more than 0.8 of the page must be closer to white than a small drawing.
  // On a page of 600 by 800 the strict limit applies above an area of 384000.
  return ColorDistance(color, kWhite) <=
         (box.Area() > kMostOfPage * page.Area() ? kStrict : ColorDistanceThreshold);
}

bool IsDarkContent(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& page) {
  if (!ElementLeavesVisibleInk(element)) return false;
  const std::optional<Argb> color = GetElementColor(element);
  // An element whose colour cannot be told counts as dark, so that a white drawing over it is
  // kept.
  return !color || !IsNearWhite(*color, BoxOf(element), page);
}

}  // namespace

void SetAsideWhiteGraphics(CJXQDFLR_StructureElement& root) {
  constexpr size_t kMaxContent = 1000;
  if (root.IsLeaf()) return;
  const CJXQDFLR_Rect page = root.GetRecognizeContext().GetPageRect();
  StructureList white;
  ElementList content;
  for (CJXQDFLR_StructureElement* child : Children(root)) {
    if (child->Is(StructureType::kArtifacts)) continue;
    if (child->Is(StructureType::kFigure)) {
      const std::optional<ColorAndRect> look = GroupColorAndRect(*child);
      if (look && IsNearWhite(look->color, look->rect, page)) {
        white.push_back(child);
        continue;
      }
    }
    const ElementList below = GetContentElementsDeep(*child);
    content.insert(content.end(), below.begin(), below.end());
  }
  // The comparison below pairs each drawing with each element, so pages with much content are left
  // as they are.
  if (white.empty() || content.size() > kMaxContent) return;

  std::erase_if(content, [&](const auto* element) { return !IsDarkContent(*element, page); });
  std::erase_if(white, [&](const CJXQDFLR_StructureElement* graphic) {
    const CJXQDFLR_Rect box = BoxOf(*graphic);
    const CJXQDFLR_ContentElement* last = LastPainted(*graphic);
    return std::ranges::any_of(content, [&](const CJXQDFLR_ContentElement* element) {
      // A drawing stays if its last element was painted no earlier than dark content that it
      // touches. With a last index of 12 it hides a text of index 10 and stays; if the only text
      // it meets has index 15, it goes.
      return last && last->GetPageObjectIndex() >= element->GetPageObjectIndex() &&
             box.Intersects(BoxOf(*element));
    });
  });

  ElementList set_aside;
  for (CJXQDFLR_StructureElement* graphic : white) {
    const ElementList below = DetachContentElementsDeep(*graphic);
    set_aside.insert(set_aside.end(), below.begin(), below.end());
    // Retiring only marks the emptied drawing; it leaves the root's children in the edit below.
    Retire(*graphic);
  }
  if (set_aside.empty()) return;
  {
    // The braces end the edit of the children before the elements are put back into the same tree.
    ChildEdit children(root);
    std::erase_if(children.items, [](const auto* child) { return child->IsRetired(); });
  }
  ReinsertHeldBackElements(root.GetRecognizeContext(), set_aside);
}

}  // namespace layout
