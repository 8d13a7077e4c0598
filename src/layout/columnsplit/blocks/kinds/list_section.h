#pragma once

#include <vector>

#include "layout/basics/ranges.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// Of a list that is set like a table: one or two narrow columns of labels, then a wide one of text.
struct ListSectionColumn {
  bool has_multi_cell_item = false;  // some item fills it in several rows
  bool has_punctuation = false;
};
// Returns an empty list unless the lines over `band` are such a list.
std::vector<ListSectionColumn> ParseListSection(const ColumnContext& context,
                                                const CJXQDFLR_FloatRange& band);

}  // namespace layout::ColumnSplit
