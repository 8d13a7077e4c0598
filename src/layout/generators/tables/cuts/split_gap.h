#pragma once

#include "layout/generators/tables/table_region.h"

namespace layout {

// A stretch of the page without content, between two blocks.
struct SplitGap {
  Axis axis = Axis::X;        // along which it runs: X has one block above the other
  CJXQDFLR_FloatRange range;  // across it, in page space
};

// Two tables, or a table and its heading, in one region: the first gap that is wide, or has long rules on
// both sides. Gaps along X come first.
std::optional<SplitGap> FindSplitGap(const TableRegion& region);

}  // namespace layout
