// Closes gaps that are too narrow to mean anything: filters of filters.h.

#include <algorithm>
#include <set>

#include "layout/columnsplit/blocks/neighbour_joins.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"

namespace layout::ColumnSplit {

namespace {

// A blank between words, which happens to stand at one place in all lines: each text that begins behind it
// also has words before it.
bool IsBlankInEachText(const Gap& gap) {
  constexpr float kWidestBlank = 0.45f;  // in font sizes
  const ColumnContext& region = gap.Region();
  const float size = gap.FontSize();
  if (gap.Before().axis != Axis::X || gap.Width() > kWidestBlank * size) return false;
  std::set<int> before;
  std::vector<int> behind;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(region, *element);
    if (!RangesOverlap(box.Vertical(), gap.RowsAcross(), Touching::DoesNotCount)) continue;
    const float start = box.left - gap.Range().lo;
    if (start < 0) before.insert(element->GetPageObjectIndex());
    if (start >= 0 && start < gap.Width() + size) {
      if (!element->IsText()) return false;
      behind.push_back(element->GetPageObjectIndex());
    }
  }
  return std::ranges::all_of(behind, [&](int object) { return before.contains(object); });
}

}  // namespace

void CJXQDFLR_NoSence_FOFilter(GapRun& run) {
  run.CloseIf([&](const Gap& gap) {
    return GetBlockPairGapTolerance(run.Region(), gap.Before(), gap.After(), GapTolerance::kWide,
                                    run.Unit()) > gap.Width() ||
           IsBlankInEachText(gap);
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
