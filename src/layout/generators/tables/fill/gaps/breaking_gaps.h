#pragma once

// Columns whose rows do not line up with those beside them need a line of their own:
//
//   Order 4711      Item      Price
//   of 3 May        Bolt         12
//                   Nut           7
//   by post

#include <map>
#include <optional>
#include <span>

#include "layout/basics/geometry.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// A part of a table, with its lines of text.
struct GapRegion {
  std::span<const TableGridBand> rows;
  CJXQDFLR_Rect box;
  float character;  // its width
  float size;       // about that of a character, to measure them with
};

// Returns those of the gaps of `columns` at which the rows break. Narrow gaps must go on in `reference`, the
// content of another part.
CJXQDFLR_RangeList CollectRowBreakingColumnGaps(const GapRegion& region, const CJXQDFLR_RangeList& columns,
                                                const CJXQDFLR_RangeList& reference);

// Several gaps may have been found beside one column line. Returns those that stand alone among the words of
// the two columns. `candidates` go by the gap of `columns` that they belong to, and must lie within the two
// columns beside it, else there is no answer; none may meet a range of `taken`.
using GapCandidates = std::map<int, std::vector<CJXQDFLR_FloatRange>>;
std::optional<CJXQDFLR_RangeList> CollectIsolatedCandidateGaps(const GapRegion& region,
                                                               const CJXQDFLR_RangeList& taken,
                                                               const CJXQDFLR_RangeList& columns,
                                                               const GapCandidates& candidates);

}  // namespace layout
