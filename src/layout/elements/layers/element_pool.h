#pragma once

#include <utility>
#include <vector>

#include "layout/elements/layers/section_recipe.h"

namespace layout {

// The elements of a section that no layer has taken yet. Where there are many layers, such as a line each,
// this replaces MoveElementsContainedInLayer: a layer that knows its page objects looks at no others.
class ElementPool {
 public:
  explicit ElementPool(ElementSpan elements);

  // Returns what the layer contains, in the order of the elements.
  ElementList Take(const CJXQDFLR_SectRecipeLayer& layer);

  bool IsEmpty() const { return left_ == 0; }
  ElementList Rest() const;

 private:
  using Place = std::pair<int, size_t>;  // a page-object index, and a position in `elements_`

  ElementList elements_;       // null where one has been taken
  std::vector<Place> places_;  // sorted
  size_t left_;
};

}  // namespace layout
