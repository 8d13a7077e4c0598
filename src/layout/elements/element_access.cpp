/*
 * Finds the slant that applies to an element and its first or last painted content, and sorts
 * lists by painting order or by one edge of their boxes. Whatever concerns painting rests on the
 * one comparison ElementContentOrderLess. The sorts by edge share a template that works out each
 * key once, before any comparing.
 */
#include "layout/elements/element_access.h"

#include <tuple>

#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

// A later content element replaces the best one only if it is strictly better, so among equals the
// first one met in the walk is returned.
template <class Better>
const CJXQDFLR_ContentElement* BestContent(const IJXQDFLR_Element& element, Better better) {
  if (element.AsContentElement()) return element.AsContentElement();
  const CJXQDFLR_ContentElement* best = nullptr;
  ForEachContentElement(*element.AsStructureElement(), [&](CJXQDFLR_ContentElement& content) {
    if (!best || better(&content, best)) best = &content;
  });
  return best;
}

template <class Element>
void SortByEdge(std::vector<Element*>& elements, const ReadingFrame& frame, LogicalEdge edge) {
  if (elements.size() < 2) return;
  const BlockOrientation orientation =
      frame.rotation() ? frame.orientation().Unturned() : frame.orientation();
  std::vector<std::pair<float, Element*>> keyed;
  keyed.reserve(elements.size());
  for (Element* element : elements) {
    // The sign makes keys grow in reading order: for upright text, tops at 9 and 1 become -9 and
    // -1, so the higher box comes first.
    const float key = BoxOf(*element, frame).Edge(orientation.MapEdge(edge)) * orientation.Sign(edge);
    // NaN compares false with everything, which would break the ordering that the sort relies on.
    // Infinity puts such elements last.
    keyed.emplace_back(std::isnan(key) ? std::numeric_limits<float>::infinity() : key, element);
  }
  if (std::ranges::is_sorted(keyed, {}, &std::pair<float, Element*>::first)) return;
  std::ranges::stable_sort(keyed, {}, &std::pair<float, Element*>::first);
  std::ranges::transform(keyed, elements.begin(), &std::pair<float, Element*>::second);
}

}  // namespace

// Only -1 stands for a missing mark, so an angle of 0 is a mark too and ends the climb.
std::optional<ElementRectRotation> FindRotationAttr(const IJXQDFLR_Element& element) {
  const CJXQDFLR_StructureElement* start = element.AsStructureElement();
  for (const auto* above = start ? start : element.GetOwner(); above; above = above->GetOwner()) {
    const int angle = above->GetAttr(attr::kRotation, -1);
    if (angle != -1) return ElementRectRotation{angle, above->GetBBox().Center()};
  }
  return std::nullopt;
}

// Pieces of one object with characters 0 to 5 and 5 to 9 come in that order; if both begin at 0,
// the shorter is less.
bool ElementContentOrderLess(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b) {
  const int first_index = a->GetPageObjectIndex(), second_index = b->GetPageObjectIndex();
  if (first_index != second_index) return first_index < second_index;
  const CJXQDFLR_IntRange first = a->GetCharIntRange(), second = b->GetCharIntRange();
  return std::tie(first.begin, first.end) < std::tie(second.begin, second.end);
}

void SortInPaintingOrder(ElementList& elements) {
  if (std::ranges::is_sorted(elements, ElementContentOrderLess)) return;  // as most lists are
  std::ranges::stable_sort(elements, ElementContentOrderLess);
}

const CJXQDFLR_ContentElement* FirstPainted(const IJXQDFLR_Element& element) {
  return BestContent(element, ElementContentOrderLess);
}

const CJXQDFLR_ContentElement* LastPainted(const IJXQDFLR_Element& element) {
  return BestContent(element, [](const auto* a, const auto* b) { return ElementContentOrderLess(b, a); });
}

void SortElementsByOrientation(ElementList& elements, const ReadingFrame& frame, LogicalEdge edge) {
  SortByEdge(elements, frame, edge);
}

void SortElementsByOrientation(StructureList& elements, const ReadingFrame& frame, LogicalEdge edge) {
  SortByEdge(elements, frame, edge);
}

void SortElementsByOrientation(std::vector<IJXQDFLR_Element*>& elements, const ReadingFrame& frame,
                               LogicalEdge edge) {
  SortByEdge(elements, frame, edge);
}

}  // namespace layout
