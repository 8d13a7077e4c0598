/*
 * Decides whether a region is cut along X into columns or along Y into bands. ChooseFirstAxis asks
 * its questions in a fixed order and stops at the first that settles the matter: a rule at the
 * edge, the lack of gaps on X, the table of reasons for columns, and at last the gaps between
 * bands. The helpers take the context as const and answer yes or no about it. The result promises
 * no cut: Y is also the answer for a region that has no gaps on X, whether or not it has any on Y.
 */
#include "layout/generators/columns/axis_choice.h"

#include <algorithm>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/continuous_column.h"
#include "layout/columnsplit/context/inline_gap_checks.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/columnsplit/filters/first/succession.h"
#include "layout/columnsplit/lines/line_extents.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/columns/cut_choice.h"

namespace layout {

using namespace ColumnSplit;

namespace {

// A long upright rule at the edge of the region, with at most one column beyond it.
bool HasEdgeBlockAtEnd(const ColumnContext& context) {
  // Only the last band of the list is a candidate. The ones before it matter just as a veto, if
  // one of them is parallel to it.
  const std::span<const RuleBand> bands = GetContextBlockList(context, Axis::X);
  const float unit = GetContextMinUnit(context);
  if (bands.empty()) return false;
  const RuleBand& last = bands.back();
  // Widened so that a rule near the edge counts as standing at it. With a unit of 10, a region up
  // to 500 and a rule at 487 to 489, the reach ends at 504 and passes; a rule at 480 to 482
  // reaches only 497 and fails, unless it is as near to the left edge.
  const CJXQDFLR_FloatRange reach = last.extent.Inflated(1.5f * unit, 1.5f * unit);
  const CJXQDFLR_FloatRange region = context.box.Horizontal();
  const CJXQDFLR_RangeList& text = context.text_extents.x;
  if (last.kind != RuleBand::Kind::kPlain || 2 * unit > last.profile.Extent().Length() ||
      (reach.lo > region.lo && region.hi > reach.hi) || text.IsEmpty() ||
      std::ranges::any_of(bands.first(bands.size() - 1), [&](const RuleBand& band) {
        return AreBlockRecordsParallel(context, last, band);
      })) {
    return false;
  }
  // Index 0 and the last index stand for the outermost columns, and a negative index passes too.
  // Of four columns, a rule over number 1 or 2 is refused.
  const int column = RangeListFindOverlapping(text, last.extent);
  return (column <= 0 || column == text.Count() - 1) &&
         (!last.is_content || StandsInsideLines(context, last)) && IsRecordCrossedByBand(context, last);
}

// ---- Reasons to cut into columns first

// Whether two neighbouring columns are so high, or so clearly apart, that the gap runs through the region.
bool AreTallNeighbours(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                       const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& rows) {
  // Length alone is enough: with a unit of 10, columns that cover 60 and 55 pass at once, while 60
  // and 45 have to pass the tests on pairs of lines below.
  const float unit = GetContextMinUnit(context);
  if (std::min(a.covered_length, b.covered_length) > 5 * unit) return true;
  constexpr int kEnoughLines = 2;
  const auto any_width = [](const CJXQDFLR_FloatRange&) { return true; };
  // More than 0.7 of the pairs must qualify, and then either three pairs exist or practically none
  // of them reads on across the gap. The second way lets in short columns with only one or two
  // pairs.
  return LinePairsNearGapShare(context, FloatRangeGapBetween(a.extent, b.extent), rows, 0.2f * unit) > 0.7f &&
         (CountLinePairsBetweenBlocks(context, a, b, any_width) > kEnoughLines ||
          FlowJoinedPairRatio(context, gap, rows, /*or_mixed=*/false).Share() < kEpsilon);
}

// One gap that passes is enough. The parent may be null; it then neither supports the gap nor
// offers a cut to compare with.
bool HasGutter(const ColumnContext& context, const ColumnContext* parent) {
  const ColumnStrips& columns = GapContextStrips(context, Axis::X);
  for (const RangeGap& gap : Gaps(columns.ranges)) {
    const ColumnBlock &a = columns.items[gap.index], &b = columns.items[gap.index + 1];
    // The union, so rows beside which only one of the two columns stands are looked at as well.
    const CJXQDFLR_FloatRange rows = a.cross_extent.United(b.cross_extent);
    if (!AreTallNeighbours(context, a, b, gap.range, rows) ||
        gap.Width() < GetBlockPairGapTolerance(context, a, b, GapTolerance::kWide, kDefaultFontSize)) {
      continue;
    }
    // Where the parent's own split passes its test, a lack of succession across the gap no longer
    // suffices, and only the comparison with the parent's cut can accept it.
    const bool is_supported = parent && SplitResultTest(*parent, parent->split_result);
    if (!is_supported && !RObjIdxSuccessAcross(context, a, b, gap.range, /*strict=*/true)) return true;
    // The text runs on across the gap, but so it did where the region was cut from its neighbours.
    const CJXQDFLR_FloatRange cut =
        parent ? GetSplitRegionRect(*parent, parent->split_result).Horizontal() : CJXQDFLR_FloatRange();
    // Without a parent the cut is a default range, and IsValid has to reject that: nothing else
    // keeps the null parent from being dereferenced here.
    if (cut.IsValid() && FlowJoinedPairRatio(*parent, cut, rows, /*or_mixed=*/false).Share() >= kEpsilon) {
      return true;
    }
  }
  return false;
}

// A gutter, in a region that goes on what the section around it began; and no section ends beside such
// columns.
bool HasClearColumnGap(const ColumnContext& context) {
  if (GapContextRangesForAxis(context, Axis::X).GapCount() == 0 || !IsContinuousColumnRegion(context) ||
      !HasGutter(context, LookupColumnContext(context.region.GetOwner()))) {
    return false;
  }
  // A clear gutter is not enough: a single gap between bands that meets these three conditions
  // turns the answer to no. Without gaps between bands nothing objects, and the answer is yes.
  const ColumnStrips& bands = ColumnContextBuildGaps(context);
  return std::ranges::none_of(Gaps(bands.ranges), [&](const RangeGap& gap) {
    return IsDelmGapRelation(context, gap.range) && !WereWrittenAsGroup(context, gap.range) &&
           (IsParalColumnBlock(context, bands.items[gap.index]) ||
            IsParalColumnBlock(context, bands.items[gap.index + 1]));
  });
}

// A double page with a blank in the middle. Both numbers are those of one paper size, in units of the page.
bool HasWidePageGutter(const ColumnContext& context) {
  constexpr float kLeastWidth = 700.8f, kMiddle = 584;  // points
  const float unit = GetContextMinUnit(context);
  // The box is taken back from the region's frame to the page, because kMiddle is a place on the
  // page. With a unit of 10 the centre has to lie between 559 and 609.
  const CJXQDFLR_FloatRange on_page = context.frame.Along(context.frame.Back(context.box));
  if (on_page.Length() < kLeastWidth || std::fabs(on_page.Center() - kMiddle) >= 2.5f * unit) return false;

  const ColumnStrips& columns = GapContextStrips(context, Axis::X);
  return std::ranges::any_of(Gaps(columns.ranges), [&](const RangeGap& gap) {
    const ColumnBlock &a = columns.items[gap.index], &b = columns.items[gap.index + 1];
    // This time the middle of the region counts, not that of the page: a gap around 300 in a
    // region around 303 passes with a unit of 10.
    return std::fabs(gap.range.Center() - context.box.Horizontal().Center()) < unit &&
           gap.Width() >= GetBlockPairGapTolerance(context, a, b, GapTolerance::kWide, kDefaultFontSize) &&
           !AreBlocksLineAligned(a, b, 0.75f, {.allow_unmatched = true, .check_sizes = true});
  });
}

// A narrow strip of its own at the left or right edge: line numbers, a stamp.
bool IsNarrowStripAtEdge(const ColumnContext& context, const ColumnStrips& columns) {
  // Needs at least two columns, since it reads the second from either end. The caller has made
  // sure that a gap is left.
  const float unit = GetContextMinUnit(context);
  const ColumnBlock &first = columns.items.front(), &last = columns.items.back();
  // A tenth of the region, but no less than 2 and no more than 5 units. With a unit of 10, lengths
  // of 150, 400 and 900 allow 20, 40 and 50.
  const float widest = std::min(5 * unit, std::max(2 * unit, 0.1f * RegionLengthAlong(context, last.axis)));
  // The shorter of the two outer columns is taken for the strip; if they are equal, it is the
  // first.
  const bool is_last = first.cross_extent.Length() > last.cross_extent.Length();
  const ColumnBlock& strip = is_last ? last : first;
  const ColumnBlock& beside = is_last ? *(columns.items.end() - 2) : columns.items[1];
  return strip.extent.Length() <= widest && strip.cross_extent.Length() >= 1.2f * unit &&
         strip.profile.ExtremeGap(Extreme::kLargest) <= unit &&
         RangesOverlap(strip.cross_extent, beside.cross_extent, Touching::DoesNotCount);
}

bool HasFilteredColumnGap(const ColumnContext& context) {
  const CJXQDFLR_StructureElement* section = GetContextPageObject(context);
  if (section != &context.region && section != context.region.GetOwner()) return false;
  // Copied on purpose, as the filters below change both the ranges and the items.
  ColumnStrips columns = GapContextStrips(context, Axis::X);
  const float unit = GetContextMinUnit(context);
  if (columns.GapCount() == 0 || columns.ranges.ExtremeGap(Extreme::kLargest) < 0.5f * unit) return false;

  RunGapFilters(context, columns.ranges, columns.items, unit, FirstOrderChain::kReduced);
  // Counted again, because the filters may have closed the last gap. Both the strip test and the
  // index of the last gap rely on there being one.
  if (columns.GapCount() == 0) return false;
  if (context.edition() == Edition::Lite) return IsNarrowStripAtEdge(context, columns);
  return IsAttchFOGapRelation(context, columns.ranges.GapAt(0)) ||
         IsAttchFOGapRelation(context, columns.ranges.GapAt(columns.GapCount() - 1));
}

// Each reason suffices by itself, so another row can only turn Y into X. They are asked only after
// gaps on X have been found.
constexpr Rule<bool(const ColumnContext&)> kColumnsFirst[] = {
    {"columns first: table without rules", IsContextInTableBlock},
    {"columns first: clear gutter", HasClearColumnGap},
    {"columns first: double page", HasWidePageGutter},
    {"columns first: strip at the edge", HasFilteredColumnGap},
    {"columns first: like the section around", AncestorSplitSuggestsColumns},
};

}  // namespace

Axis ChooseFirstAxis(const ColumnContext& context) {
  if (HasEdgeBlockAtEnd(context)) return Axis::X;
  // A copy, which the next call may add to. Lines that bridge the columns can close the gaps, so
  // these are counted a second time.
  CJXQDFLR_RangeList covered = GapContextRangesForAxis(context, Axis::X);
  if (covered.GapCount() == 0) return Axis::Y;
  CollectUnseparatedLineExtents(context, covered);
  if (covered.GapCount() == 0) return Axis::Y;
  if (AnyOf(context.job(), kColumnsFirst, context)) return Axis::X;
  // Nothing speaks for columns first, so gaps between bands take precedence, and the columns wait
  // for the next cut. Without such gaps X is what remains.
  return ColumnContextBuildGaps(context).GapCount() > 0 ? Axis::Y : Axis::X;
}

}  // namespace layout
