/*
 * Tells whether painting order contradicts reading order. Texts printed over by a later copy are
 * dropped first. Fewer than 200 remaining elements go one by one into a graph, where a refused
 * element or a cycle means a conflict; more are sorted by the context's comparison, and the
 * conflict shows when their page object indices no longer ascend. Both ways draw on the agent for
 * boxes, indices and the pairs whose painting order does not matter.
 */
#include "layout/elements/order/reading_order.h"

#include "layout/basics/box_grid.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/order/topological_order.h"

namespace layout {
namespace {

using Item = CJXQDFLR_ContentElement*;

bool IsTextOrRule(const CJXQDFLR_ContentElement& element) {
  const OrderClass kind = GetElementOrderClass(element);
  return kind == OrderClass::kText || kind == OrderClass::kRule;
}

class CJXQDFLR_TopologicalOrderAgent final : public IJXQDFLR_TopologicalOrderAgent<Item> {
 public:
  CJXQDFLR_Rect GetBBox(const Item& item) const override { return BoxOf(*item); }
  int GetIndex(const Item& item) const override { return item->GetPageObjectIndex(); }
  bool IsGapCovered(const Item& a, const Item& b) const override {
    return AreIndicesContiguousInContent(*a, *b);
  }

  // The cheapest first: the last test renders the element.
  bool IsPairUnordered(const Item& a, const Item& b) const override {
    if (GetIndex(a) == GetIndex(b)) return true;
    // Only what is painted later can hide the other, so the pair is put in painting order before
    // asking what the later one is and whether it lets the earlier show through.
    const auto [earlier, later] = GetIndex(a) < GetIndex(b) ? std::pair(a, b) : std::pair(b, a);
    return later->IsText() || !OverlapSubstantially(BoxOf(*a), BoxOf(*b)) ||
           (IsTextOrRule(*a) && IsTextOrRule(*b)) || later->LetsContentShowThroughIn(BoxOf(*earlier));
  }
};

bool IsOverprintedBy(const CJXQDFLR_ContentElement& text, const CJXQDFLR_ContentElement& copy) {
  constexpr float kSharedSize = 0.9f;
  const CJXQDFLR_Rect a = BoxOf(text), b = BoxOf(copy);
  // Containment is asked both ways, since a small text within the box of a large one would pass
  // the first test alone. The texts are read only when the boxes agree.
  return a.NearlyContains(b, kSharedSize) && b.NearlyContains(a, kSharedSize) &&
         text.GetText() == copy.GetText();
}

// Of a text that is printed several times to look bold, the last copy stays.
ElementList WithoutOverprintedText(ElementSpan elements) {
  // One box per element, an empty one for what is not text, so that an index in the grid is also
  // an index into `elements`.
  std::vector<CJXQDFLR_Rect> text_boxes;
  for (const Item element : elements)
    text_boxes.push_back(element->IsText() ? BoxOf(*element) : CJXQDFLR_Rect{});
  const BoxGrid grid(text_boxes);
  base::WorkBudget& budget = elements.front()->GetRecognizeContext().budget;

  ElementList kept;
  for (int index = 0; index < grid.Count(); ++index) {
    // Once the budget is spent no neighbours are looked up, and everything from there on is kept,
    // copies included.
    const std::vector<int> near = budget.IsExhausted() ? std::vector<int>() : grid.Meeting(grid[index]);
    budget.Spend(std::ssize(near));
    const auto is_later_copy = [&](int other) {
      return other > index && IsOverprintedBy(*elements[index], *elements[other]);
    };
    if (std::ranges::none_of(near, is_later_copy)) kept.push_back(elements[index]);
  }
  return kept;
}

}  // namespace

OrderClass GetElementOrderClass(const CJXQDFLR_ContentElement& element) {
  if (element.IsText()) return OrderClass::kText;
  // Asked before the test for rules, so a thin path that belongs to a link is markup and does not
  // get the exemption of text and rules.
  if ((element.IsPath() || element.IsAnnotation()) && IsLinkOrMarkupAnnotElement(element))
    return OrderClass::kMarkup;
  return PathElementIsRuleWithin(element, /*strict=*/true) ? OrderClass::kRule : OrderClass::kOther;
}

bool IsBelowGraphLimit(ElementSpan elements) {
  constexpr size_t kGraphLimit = 200;
  return elements.size() < kGraphLimit;
}

bool ContentOrderConflictsWithReadingOrder(ElementSpan elements, BlockOrientation orientation) {
  // Also guards WithoutOverprintedText, which reads the front element.
  if (elements.size() < 2) return false;
  ElementList items = WithoutOverprintedText(elements);
  const CJXQDFLR_TopologicalOrderAgent agent;
  const CJXQDFLR_TopologicalOrderContext<Item> context(agent, orientation);

  if (IsBelowGraphLimit(items)) {
    CJXQLR_AdjacencyTable<Item> graph;
    return !std::ranges::all_of(items, [&](Item item) { return graph.AddElement(item, context); }) ||
           !graph.IsAcyclic();
  }
  // Stable, so elements that the context ranks equal stay in the order they came in and do not
  // look like a conflict by themselves.
  std::stable_sort(items.begin(), items.end(), [&](Item a, Item b) { return context.Less(a, b); });
  return !std::ranges::is_sorted(items, {}, &CJXQDFLR_ContentElement::GetPageObjectIndex);
}

}  // namespace layout
