#pragma once

// A region as the rules that cut columns see it, with its content read.

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/preparation.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/test_page.h"

namespace test {

inline layout::ColumnSplit::ColumnContext& Prepared(layout::CJXQDFLR_StructureElement& section) {
  layout::ColumnSplit::ColumnContext& region = layout::ColumnSplit::GetOrCreateColumnContext(section);
  layout::ColumnSplit::ColumnContextPrepare(region);
  return region;
}

// All that was put on the page, in one section.
inline layout::ColumnSplit::ColumnContext& Prepared(TestPage& page) {
  return Prepared(layout::NewLeaf(page.context(), layout::StructureType::kGroup, page.Elements()));
}

}  // namespace test
