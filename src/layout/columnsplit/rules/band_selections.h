#pragma once

// Bands that may cut a region together: a rule, the rules above and below a row, a whole frame.

#include <vector>

#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {

using BandSelection = std::vector<RuleBand*>;  // in reading order

// The patterns in the order in which they are tried.
enum class BandPattern : uint8_t {
  kBetweenFrames,      // the one rule between two frames that fill the region
  kParallelRun,        // rules of one kind, or a frame, all alike
  kRun,                // the same, alike or not
  kParallelSelection,  // passes over what is not like the others
  kParallelToEnd,      // ends there
  kParallelOverText,   // ends also where text stands out beyond them
  kSingle,
};

// The next selection by a pattern, of bands that no earlier one has taken. Empty when there is none.
BandSelection SelectBands(const ColumnContext& context, std::vector<RuleBand>& bands, BandPattern pattern);

}  // namespace layout::ColumnSplit
