/*
 * Finds sections by climbing the owners of an element: one search looks for a sibling in the
 * columns around it, the other for the level at which artifacts are set aside. The rest reads the
 * cell span of an element to tell how it was cut.
 */
#include "layout/elements/tree/section_neighbours.h"

#include <algorithm>

namespace layout {
namespace {

bool IsColumnOfPage(const CJXQDFLR_StructureElement* element) {
  return element && HasCode(*element, attr::kLRMode, LRMode::kColumn);
}

// `Element` may be const.
template <class Element>
Element* SectionAround(Element& element) {
  const auto is_artifact_group = [](const CJXQDFLR_StructureElement* child) {
    return child->Is(StructureType::kArtifacts);
  };
  // The climb starts at the element itself, so that may be the result, as may the page or document
  // when no artifact group is met on the way.
  for (Element* at = &element; at; at = at->GetOwner()) {
    if (at->Is(StructureType::kDocument) || at->Is(StructureType::kRoot)) return at;
    const CJXQDFLR_StructureElement* owner = at->GetOwner();
    // A table may have thousands of rows, but no such group among them.
    if (owner && !owner->Is(StructureType::kTable) &&
        std::ranges::any_of(Children(*owner), is_artifact_group)) {
      return at;
    }
  }
  return nullptr;
}

}  // namespace

CJXQDFLR_StructureElement* FindAdjacentColumnSection(const CJXQDFLR_StructureElement& element,
                                                     Neighbour which) {
  const CJXQDFLR_StructureElement* inner = &element;
  // An element at the edge of its column hands the search to its owner, which is then looked up
  // among its own siblings.
  for (; IsColumnOfPage(inner->GetOwner()); inner = inner->GetOwner()) {
    const StructureSpan siblings = Children(*inner->GetOwner());
    const auto place = std::ranges::find(siblings, inner) - siblings.begin();
    const auto wanted = which == Neighbour::kNext ? place + 1 : place - 1;
    // An element that is not found has `place` equal to the count. With three siblings, kPrevious
    // would then want index 2, which looks valid, so `place` is tested as well.
    if (place < std::ssize(siblings) && wanted >= 0 && wanted < std::ssize(siblings)) return siblings[wanted];
  }
  return nullptr;
}

CJXQDFLR_IntRange GetRowColSpanRange(const CJXQDFLR_StructureElement& element, Axis axis) {
  // Without the attribute this is an empty CellSpan, so both ranges are null.
  const CellSpan span = element.GetAttr(attr::kRowColSpan);
  return axis == Axis::Y ? span.rows : span.columns;
}

bool IsSpannedColumnSection(const CJXQDFLR_StructureElement& element) {
  return IsColumnOfPage(element.GetOwner()) && !HasNoRowSpan(element);
}

CJXQDFLR_StructureElement* ClimbToSectionLevel(CJXQDFLR_StructureElement& element) {
  return SectionAround(element);
}
const CJXQDFLR_StructureElement* ClimbToSectionLevel(const CJXQDFLR_StructureElement& element) {
  return SectionAround(element);
}

}  // namespace layout
