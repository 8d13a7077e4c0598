#pragma once

// Which elements follow each other in painting order? What was drawn in one go mostly belongs together.

#include <vector>

#include "base/function_ref.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"

namespace layout {

using ElementGroups = std::vector<ElementList>;

// The page-object indices of the elements. A gap that lies in one range of `bridges` is closed.
CJXQDFLR_IntRangeSet CollectElementIndexRanges(ElementSpan elements,
                                               const CJXQDFLR_IntRangeSet& bridges = {});

// One group for each such range, ascending; within it the elements keep their order. Those without a page
// object count as painted just before the first.
ElementGroups IndexRuns(ElementSpan elements, const CJXQDFLR_IntRangeSet& bridges = {});

inline ElementGroups GroupElementsByExactIndexRuns(ElementSpan elements) { return IndexRuns(elements); }
// What has been set aside as an artifact ends no run.
ElementGroups GroupElementsByBridgedIndexRuns(ElementSpan elements);

// Takes those that pass the test out of `elements`. Both lists keep their order.
ElementList TakeElementsIf(ElementList& elements,
                           base::FunctionRef<bool(const CJXQDFLR_ContentElement&)> test);

inline void AppendElements(ElementList& list, ElementSpan more) {
  list.insert(list.end(), more.begin(), more.end());
}

}  // namespace layout
