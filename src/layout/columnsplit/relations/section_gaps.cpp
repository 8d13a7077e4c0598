// Does a gap part two stretches of the region that are laid out in different ways?

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/grids/grid_layouts.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

// The one wide gap lies between two bands of figures that are built alike.
bool PartsTwinBands(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const float unit = GetContextMinUnit(context);
  if (GetWideGapThreshold(context) > gap.Length() || WereWrittenAsGroup(context, gap)) return false;

  // This is a copy because gaps in it are closed below; the context's own list has to stay as it
  // is.
  CJXQDFLR_RangeList bands = GapContextRangesForAxis(context, Axis::Y);
  const int index = IndexOfGapHolding(bands, gap);
  if (index < 0) return false;
  float least = gap.Length();
  for (const int alike : RangeListGapsInSameCluster(bands, unit, index)) {
    least = std::min(least, bands.GapAt(alike).Length());
  }
  // Gaps in the same cluster as this one stay open, the narrower ones close. If a gap of 20 is
  // alone in its cluster, gaps of 4 and 5 vanish and two bands are left. A second gap of about 20
  // would leave three, and the test fails.
  RangeListCloseGapsBelow(bands, least - kEpsilon);
  if (bands.Count() != 2) return false;
  const float longer = bands.ExtremeLength(Extreme::kLargest);
  const float shorter = bands.ExtremeLength(Extreme::kSmallest);
  // The bands may differ by a fifth of the shorter one, but by 1.2 units at least and 2.5 at most.
  // With a unit of 10, a shorter band of 40 allows 12, one of 100 allows 20 and one of 200 allows
  // 25.
  if (longer - shorter > std::max(1.2f * unit, std::min(2.5f * unit, 0.2f * shorter))) return false;

  std::optional<float> covered_above;
  for (const CJXQDFLR_FloatRange& band : bands) {
    // No value means that there is no block to look at, which counts against twins just as a wide
    // break between the figures does.
    const std::optional<CJXQDFLR_RangeList> figures = FiguresOver(context, band, Axis::Y);
    if (!figures || figures->ExtremeGap(Extreme::kLargest) > 0.5f * unit) return false;
    const float covered = figures->TotalLength();
    if (0.55f * band.Length() > covered || 1.65f * unit > covered) return false;
    // The first round has nothing to compare with. In the second, the figures of both bands must
    // cover about the same length.
    if (covered_above && std::fabs(covered - *covered_above) > 1.2f * unit) return false;
    covered_above = covered;
  }
  return true;
}

// Whether the band has a gutter that what `other` holds runs across.
bool HasCoveredGutter(const ColumnContext& context, const ColumnBlock& band, const ColumnBlock& other) {
  const float tolerance = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_RangeList& gutters = WideGapsOfBands(context, band.extent);
  return std::ranges::any_of(gutters, [&](const CJXQDFLR_FloatRange& gutter) {
    // A gutter does not count if text reads on over it within its own band, for then it parts no
    // columns.
    return RangeNearList(gutter, other.profile, tolerance) &&
           !Recognize(context, band, LocalQuestion::kTextReadsOn, gutter);
  });
}

// The columns on one side end under a text or a figure that covers them.
bool EndsCoveredColumns(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.FindGap(gap);
  if (index < 0) return false;
  const ColumnBlock &above = bands.items[index], &below = bands.items[index + 1];
  const bool above_is_line = BlockIsOneLineThick(context, above);
  const bool below_is_line = BlockIsOneLineThick(context, below);
  // A band one line thick cannot be the side whose columns end, but it can be the one that covers
  // them. The thorough look comes last: a gutter that survives in the joined bands shows that the
  // columns go on.
  return ((!above_is_line && HasCoveredGutter(context, above, below)) ||
          (!below_is_line && HasCoveredGutter(context, below, above))) &&
         IsValueCoverFOGapRelation(context, gap) &&
         WideGapsOfBands(context, above.extent.United(below.extent), JoinedLook::kThorough).IsEmpty();
}

// One sign is enough, so a new entry can add sections but cannot take one away.
constexpr Rule<GapQuestionTest> kSignsOfSections[] = {
    {"between rows of a grid", IsGridLayoutGap},
    {"the blanks of a line go on in the lines beyond", DoBlanksGoOnAcross},
    {"a line faces lines in columns", FacesLinesInColumns},
    {"columns go on from foot to head", ConnectsTailToHead},
    {"between twin bands of figures", PartsTwinBands},
    {"at the edge of a ruled table", IsBorderTBGapRelation, kFullOnly},
    {"at the edge of a figure", IsText2ExclusiveFigureRelation, kFullOnly},
    {"the columns end there", EndsCoveredColumns, kFullOnly},
};

}  // namespace

bool PartsSections(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AnyOf(context.job(), kSignsOfSections, context, gap);
}

}  // namespace layout::ColumnSplit
