#pragma once

#include "base/work_limits.h"
#include "layout/basics/box_grid.h"
#include "layout/elements/element_access.h"

namespace layout {

// Finds the elements at a place, in their order, without trying them all.
class ElementsByPlace {
 public:
  explicit ElementsByPlace(ElementList elements)
      : elements_(std::move(elements)), grid_(BoxesOf(elements_)) {}

  // Touching counts for both. Null when there is none.
  CJXQDFLR_ContentElement* FirstMeeting(const CJXQDFLR_Rect& box) const {
    for (int i = 0; i < grid_.Count(); ++i) {
      if (grid_[i].Meets(box)) return elements_[i];
    }
    return nullptr;
  }
  // Returns whether the middle of one lies in the box.
  bool AnyCentredIn(const CJXQDFLR_Rect& box) const {
    for (int i = 0; i < grid_.Count(); ++i) {
      if (box.Horizontal().ContainsValue(grid_[i].Horizontal().Center()) &&
          box.Vertical().ContainsValue(grid_[i].Vertical().Center())) {
        return true;
      }
    }
    return false;
  }
  // On a page where heaps of images lie on heaps of text it stops finding anything after a while.
  ElementList Meeting(const CJXQDFLR_Rect& box) const {
    ElementList found;
    if (budget_.IsExhausted()) return found;
    const std::vector<int> indices = grid_.Meeting(box);
    if (!budget_.Spend(static_cast<int64_t>(indices.size()))) return found;
    for (const int index : indices) found.push_back(elements_[index]);
    return found;
  }

 private:
  ElementList elements_;
  BoxGrid grid_;
  mutable base::WorkBudget budget_{5'000'000};
};

}  // namespace layout
