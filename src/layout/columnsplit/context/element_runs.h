#pragma once

// Elements in groups: by the order in which the page was written, and by what they cover along an axis.

#include <vector>

#include "base/function_ref.h"
#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {

// ---- By painting order

// A new group begins wherever `joins` refuses an element's page object after the one before it.
ElementGroups GroupElementsByIndexRuns(
    ElementSpan elements, base::FunctionRef<bool(const CJXQDFLR_IntRange&, const CJXQDFLR_IntRange&)> joins);
// The page objects of the part that reads on without a break and has more than half of the characters. Null
// when there is none.
CJXQDFLR_IntRange DominantFlowIndexRange(const ColumnContext& context, ElementSpan elements);
// Returns whether a cut around the span would tear a page object apart: some of its elements lie in it,
// others do not.
bool DoesPageObjectStraddleSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& span, Axis axis,
                                ElementSpan elements);

// ---- By place: the elements' extent on an axis in short runs, in walking order

struct ElementRuns {
  struct Content {
    CJXQDFLR_RangeList cross_profile;  // what its elements cover across the axis
    CJXQDFLR_FloatRange cross_span;
  };
  struct Run {
    CJXQDFLR_FloatRange span;
    int content;  // runs with the same elements share one
  };
  struct Member {
    CJXQDFLR_ContentElement* element;
    CJXQDFLR_IntRange runs;  // that it lies in
  };

  const Content& ContentOf(const Run& run) const { return contents[run.content]; }

  std::vector<Run> runs;
  std::vector<Content> contents;
  std::vector<Member> members;  // as they begin along the axis
};
ElementRuns GroupElementsIntoRuns(const ColumnContext& context, ElementSpan elements, Axis axis);

// Returns how much of the box around the elements they cover, from 0 to 1; -1 when there is no box.
float ComputeRunCoverageRatio(const ColumnContext& context, ElementSpan elements);

}  // namespace layout::ColumnSplit
