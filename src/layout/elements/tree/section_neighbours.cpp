#include "layout/elements/tree/section_neighbours.h"

namespace layout {
namespace {

bool IsColumnOfPage(const CJXQDFLR_StructureElement* element) {
  return element && HasCode(*element, attr::kLRMode, LRMode::kColumn);
}

}  // namespace

CJXQDFLR_StructureElement* FindAdjacentColumnSection(const CJXQDFLR_StructureElement& element,
                                                     Neighbour which) {
  const CJXQDFLR_StructureElement* inner = &element;
  for (; IsColumnOfPage(inner->GetOwner()); inner = inner->GetOwner()) {
    const StructureSpan siblings = Children(*inner->GetOwner());
    const auto place = std::ranges::find(siblings, inner) - siblings.begin();
    const auto wanted = which == Neighbour::kNext ? place + 1 : place - 1;
    if (place < std::ssize(siblings) && wanted >= 0 && wanted < std::ssize(siblings)) return siblings[wanted];
  }
  return nullptr;
}

CJXQDFLR_IntRange GetRowColSpanRange(const CJXQDFLR_StructureElement& element, Axis axis) {
  const CellSpan span = element.GetAttr(attr::kRowColSpan);
  return axis == Axis::Y ? span.rows : span.columns;
}

bool IsSpannedColumnSection(const CJXQDFLR_StructureElement& element) {
  return IsColumnOfPage(element.GetOwner()) && !HasNoRowSpan(element);
}

}  // namespace layout
