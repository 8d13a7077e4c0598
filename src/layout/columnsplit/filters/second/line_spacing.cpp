// Gaps between the lines of one text.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/tables/found_tables.h"

namespace layout::ColumnSplit {
namespace {

// A band that has columns of its own is no line of running text.
void MarkBlocksWithWideInnerGaps(GapRun& run) {
  // Bands that come in marked keep their mark and are not divided here.
  for (ColumnBlock& band : run.EditBlocks()) {
    if (band.has_wide_gaps) continue;
    DivideBlock(run.Region(), band);
    const float reach = RegionLengthAcross(run.Region(), band.axis);
    // One blank that reaches its limit is enough. The limit is asked for each gap on its own,
    // since it depends on the parts on both sides of it.
    band.has_wide_gaps = std::ranges::any_of(Gaps(band.profile), [&](const RangeGap& gap) {
      return gap.Width() >= GetAdjacentBlocksGapLimit(run.Region(), band, band.sub_blocks, gap.index, reach,
                                                      GapTolerance::kWide, /*by_line_height=*/true,
                                                      run.Unit());
    });
  }
}

// The widths that at least three gaps have, give or take a tenth of the font size.
std::vector<float> UsualGapWidths(const GapRun& run) {
  // Counts the gaps in bins one step wide and returns the lower edge of each bin that is full
  // enough. With a unit of 10 the step is 1, so a gap of 3.4 falls into bin 2 and counts towards
  // the width 3.
  constexpr int kUsual = 3;
  const float step = 0.1f * run.Unit();
  const float widest = GetWideGapThreshold(run.Region());
  std::vector<int> counts;
  for (float width = step; width <= widest; width += step) counts.push_back(0);
  for (const RangeGap& gap : Gaps(run.Ranges())) {
    const float bin = std::floor((gap.Width() - step) / step);
    // Gaps narrower than one step give a negative bin, and those past the wide gap threshold have
    // no bin; neither can become usual.
    if (bin >= 0 && bin < static_cast<float>(counts.size())) ++counts[static_cast<size_t>(bin)];
  }
  std::vector<float> usual;
  for (size_t i = 0; i < counts.size(); ++i) {
    if (counts[i] >= kUsual) usual.push_back(step + step * static_cast<float>(i));
  }
  return usual;
}

bool IsTextBand(const ColumnContext& context, const ColumnBlock& band) {
  return !band.has_wide_gaps && !IsMusicChordsBlock(context, band) && !IsRuledTableBlock(context, band);
}

}  // namespace

void CJXQDFLR_TLine_SOFilter(GapRun& run) {
  const CJXQDFLR_RangeList& lines = run.Region().text_extents.y;
  // This must come before the loop below, which looks up each line's band in the ranges as they
  // are after closing.
  run.CloseIf([&](const Gap& gap) { return lines.ContainsRange(gap.Range()); });
  // From now on words count, and not letters.
  for (const ColumnTextLine& line : run.Region().lines) {
    const int band = IndexOfRangeHolding(run.Ranges(), line.extent);
    if (band < 0) continue;
    run.EditBlocks()[band].profile.AddAll(line.profile);
    // The parts were made from the old profile, so they are dropped once the profile has changed.
    run.EditBlocks()[band].sub_blocks.clear();
    run.EditBlocks()[band].divided.reset();
  }
}

bool CJXQDFLR_NoSenceGap_SOFilter(const Gap& gap) {
  const float unit = GetContextMinUnit(gap.Region());
  // The limit lies between 0.1 and 0.3 of the unit. With a unit of 10 and a line gap of 6 it is
  // 1.8; with a line gap of 20 it is held at 3.
  const float narrow = std::min(0.3f * unit, std::max(0.1f * unit, 0.3f * gap.Region().line_gap));
  if (gap.Width() >= narrow) return false;
  const CJXQDFLR_RangeList columns = GetRegionBorderlessTableRanges(gap.Region());
  // Uniting both profiles leaves just the blanks that run through both bands.
  const CJXQDFLR_RangeList covered = UniteRangeLists(gap.Before().profile, gap.After().profile);
  return !RangeListAnyGapNear(columns, covered, 0.1f * unit) &&
         !IsValueCoverFOGapRelation(gap.Region(), gap.Range());
}

bool CJXQDFLR_NoSenceDeep_SOFilter(const Gap& gap) {
  const float little = 1.5f * GetContextMinUnit(gap.Region());
  // Both sides must be short. With a unit of 10, a side that covers 15 or more keeps the gap open.
  return gap.Before().covered_length < little && gap.After().covered_length < little;
}

void CJXQDFLR_LineStat_SOFilter(GapRun& run) {
  // IsTextBand reads these marks below, so they must be set first.
  MarkBlocksWithWideInnerGaps(run);
  const std::vector<float> usual = UsualGapWidths(run);
  if (usual.empty()) return;
  run.CloseIf([&](const Gap& gap) {
    const ColumnContext& context = gap.Region();
    if (!IsTextBand(context, gap.Before()) || !IsTextBand(context, gap.After()) ||
        IsFooterBlock(context, gap.After())) {
      return false;
    }
    return std::ranges::any_of(usual, [&](float width) {
      // Usual widths are lower edges of bins, so the range reaches further up than down: for a
      // width of 3 and a unit of 10 it runs from 2 to 5.
      const CJXQDFLR_FloatRange alike{width - 0.1f * run.Unit(), width + 0.2f * run.Unit()};
      const auto has_it = [&](int index) { return alike.ContainsValue(run.Ranges().GapAt(index).Length()); };
      // A neighbouring gap must be alike too, so a lone gap that happens to have a usual width
      // stays open.
      return has_it(gap.Index()) && (has_it(gap.Index() - 1) || has_it(gap.Index() + 1));
    });
  });
}

}  // namespace layout::ColumnSplit
