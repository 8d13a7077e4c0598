#pragma once

#include <optional>
#include <span>

#include "layout/generators/tables/fill/area.h"

namespace layout {

// What shows where the next row begins.
struct RowGapFacts {
  std::span<const TextRows> lines;              // of each column, from the top
  std::span<const CJXQDFLR_RangeList> columns;  // what each column covers from bottom to top
  const CJXQDFLR_RangeList& table;              // the same of all of it
  float character = 0;                          // its height
  float line_gap = 0;                           // the usual one
};

// Several lines of text may stand in one row of a table. Of the gaps within `window`, answers the one between
// two rows. The first column has no vote.
std::optional<CJXQDFLR_FloatRange> SelectSeparatorGap(const RowGapFacts& facts,
                                                      const CJXQDFLR_FloatRange& window);

}  // namespace layout
