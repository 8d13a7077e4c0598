#pragma once

#include "layout/elements/element_factory.h"
#include "layout/elements/layers/element_groups.h"

namespace layout {

// The runs of elements that pass the test and were painted one after the other. All others go to `rest`, and
// end a run. `sorted` must be in painting order.
template <class Test>
ElementGroups CollectPaintedRuns(ElementSpan sorted, Test belongs, ElementList& rest) {
  ElementGroups runs;
  const CJXQDFLR_ContentElement* previous = nullptr;
  for (CJXQDFLR_ContentElement* element : sorted) {
    if (!belongs(*element)) {
      rest.push_back(element);
      previous = nullptr;
      continue;
    }
    if (!previous || !AreIndicesContiguousInContent(*previous, *element)) runs.emplace_back();
    runs.back().push_back(element);
    previous = element;
  }
  return runs;
}

}  // namespace layout
