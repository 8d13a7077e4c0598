// Closes gaps that are too narrow to mean anything: filters of filters.h.

#include <algorithm>

#include "layout/columnsplit/blocks/neighbour_joins.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"

namespace layout::ColumnSplit {

void CJXQDFLR_NoSence_FOFilter(GapRun& run) {
  run.CloseIf([&](const Gap& gap) {
    return GetBlockPairGapTolerance(run.Region(), gap.Before(), gap.After(), GapTolerance::kWide,
                                    run.Unit()) > gap.Width();
  });
}

bool CJXQDFLR_GroupRect_FOFilter(const Gap& gap) {
  const Axis axis = gap.Before().axis;
  const CJXQDFLR_FloatRange along = gap.Range(), across = gap.RowsAcross();
  const auto bridges = [&](const CJXQDFLR_Rect& group) {
    return Along(group, axis).Contains(along) &&
           RangesOverlap(Across(group, axis), across, Touching::DoesNotCount);
  };
  return std::ranges::any_of(InLinePieceGroups(gap.Region(), axis == Axis::X ? across : along), bridges);
}

}  // namespace layout::ColumnSplit
