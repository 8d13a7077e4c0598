#pragma once

// Carrying out a cut.

#include "layout/columnsplit/cuts/column_cut.h"
#include "layout/generators/cascade.h"

namespace layout::ColumnSplit {

struct CutGroups {
  ElementGroups groups;
  std::vector<int> strips;  // those that a strip of the cut has given
};
// Returns nothing when the cut divides nothing.
std::optional<CutGroups> DivideAtCut(const ColumnContext& context, const ColumnCut& cut,
                                     ElementSpan elements);

// Takes those out of `elements` that lie in a strip across the region, or have their centre there.
ElementList TakeElementsIn(const ColumnContext& context, ElementList& elements,
                           const CJXQDFLR_FloatRange& range, Axis axis);

// Replaces the section by the sections that the cut makes of its content. False, and the recipe is as it was,
// when there is no cut, or it no longer divides the content; also when `same_count` is asked for and it makes
// more or fewer sections than when it was chosen.
bool AcceptSplit(ColumnContext& context, ColumnSplitResult& result, Attempt& attempt, bool same_count);

}  // namespace layout::ColumnSplit
