// Keeps Chinese names together that are set apart: a filter of filters.h.

#include <algorithm>

#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {

// Chinese names that are set apart to fill the line.
bool CJXQDFLR_TBSurnameFilter(const Gap& gap) {
  if (!AreBlocksLineAligned(gap.Before(), gap.After(), 0.55f,
                            {.allow_unmatched = true, .check_sizes = true}) ||
      gap.Spaces().empty()) {
    return false;
  }
  const float of_names = gap.Share(
      [](const ColumnContext& region, const LineGapPair& pair) { return IsSurnameLine(region, *pair.line); });
  if (of_names < 0.5f || of_names < kEpsilon) return false;
  constexpr float kMaxLines = 0.66f;
  return gap.Share([](const ColumnContext&, const LineGapPair& pair) {
    return IsCommonSurnameChar(pair.Left().FirstChar());
  }) >= kMaxLines ||
         gap.Share([](const ColumnContext&, const LineGapPair& pair) {
           return IsCommonSurnameChar(pair.Right().FirstChar());
         }) >= kMaxLines ||
         gap.Share(IsPairJoinedByKnownGap) >= kMaxLines;
}

}  // namespace layout::ColumnSplit
