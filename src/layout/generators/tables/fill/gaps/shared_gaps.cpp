/*
 * Decides whether gaps are wide enough to part columns and whether they run on through other
 * lines. The three functions keep no state and do not call each other; they weigh gaps against the
 * typical character or against a limit from the caller.
 */
#include "layout/generators/tables/fill/gaps/shared_gaps.h"

#include "layout/basics/typical_size.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"

namespace layout {

bool HasNoCommonClearGap(std::span<const TableGridBand> rows) {
  std::vector<TableGridBand> filled;
  std::ranges::copy_if(rows, std::back_inserter(filled),
                       [](const TableGridBand& row) { return !row.cross_extents.IsEmpty(); });
  const std::optional<CharSize> character = TypicalCharacters(filled);
  if (!character) return false;
  // One or two lines may have a gap at the same place by accident.
  const float factor = rows.size() == 1 ? 4.0f : rows.size() == 2 ? 2.0f : 1.0f;
  const CJXQDFLR_RangeList all = UniteExtents(filled);
  // Lines whose union has no gap at all also give true.
  return std::ranges::none_of(Gaps(all), [&](const RangeGap& gap) {
    return gap.Padded(character->width) > factor * character->Gap();
  });
}

bool LacksSharedWideGaps(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float width) {
  float least = std::numeric_limits<float>::infinity();
  for (const RangeGap& gap : Gaps(a)) {
    if (const float padded = gap.Padded(width); padded >= width) least = std::min(least, padded);
  }
  CJXQDFLR_RangeList wide;
  for (const RangeGap& gap : Gaps(a)) {
    if (gap.Padded(width) >= least) wide.InsertRange(gap.range);
  }
  // Without a gap that reaches the width, the least stays infinite and nothing was collected.
  if (wide.IsEmpty()) return true;
  const auto shared = std::ranges::count_if(wide, [&](const CJXQDFLR_FloatRange& gap) {
    return std::ranges::any_of(GapsMeeting(b, gap), [&](const RangeGap& other) {
      return other.Width() >= least && gap.Intersection(other.range).Length() >= least;
    });
  });
  // With 5 wide gaps two must go on in the other list; with 1 to 3 a single one is enough.
  return shared < std::max(wide.Count() / 2, 1);
}

float RelaxGapThreshold(const CJXQDFLR_RangeList& list, float threshold) {
  if (std::fabs(threshold) < kEpsilon) return threshold;
  std::vector<float> close;
  for (const RangeGap& gap : Gaps(list)) {
    const float missing = threshold - gap.Width();
    if (missing > 0 && missing < 0.5f * threshold) close.push_back(gap.Width());
  }
  const std::optional<float> usual = Typical(close);
  if (!usual) return threshold;
  std::ranges::sort(close);
  const auto passes = std::ranges::lower_bound(close, *usual);
  // For a threshold of 10 and a usual near miss of 9.5, the answer is just below 9.5, so that gaps
  // of exactly 9.5 pass. Near misses of 8 leave it at 10.
  return passes != close.end() && threshold - *passes < 0.1f * threshold ? *passes - kEpsilon : threshold;
}

}  // namespace layout
