#pragma once

#include "layout/basics/box_grid.h"
#include "layout/elements/element_access.h"

namespace layout {

// Finds the elements at a place, in their order, without trying them all.
class ElementsByPlace {
 public:
  explicit ElementsByPlace(ElementList elements)
      : elements_(std::move(elements)), grid_(BoxesOf(elements_)) {}

  bool IsEmpty() const { return elements_.empty(); }

  // Touching counts. What it finds is charged to the budget of the page; once that is spent it finds nothing.
  ElementList Meeting(const CJXQDFLR_Rect& box) const {
    ElementList found;
    if (elements_.empty()) return found;
    const std::vector<int> indices = grid_.Meeting(box);
    if (!elements_.front()->GetRecognizeContext().budget.Spend(static_cast<int64_t>(indices.size()) + 1))
      return found;
    for (const int index : indices) found.push_back(elements_[index]);
    return found;
  }

 private:
  ElementList elements_;
  BoxGrid grid_;
};

}  // namespace layout
