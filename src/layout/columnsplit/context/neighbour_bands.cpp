/*
 * Weighs a gap by what stands further off than the two blocks beside it. Bands come from the
 * strips along Y, where a band's extent lies along Y and its cross_extent along X; columns and
 * phrases are range lists along X. One group of functions compares a gap with the section above,
 * another walks from band to band until the layout changes, and the rest judge the words or pieces
 * of a single stretch. Tolerances scale with the context's minimum unit or a font size, so the
 * same tests serve small and large print.
 */
#include "layout/columnsplit/context/neighbour_bands.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/lines/phrase_segments.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

// A type of its own, because Keep finds what the context holds by its type.
struct NeighbourExtents {
  CJXQDFLR_RangeList ranges;
};

// The content on the background above the region: the section there holds the background and one thing more.
const CJXQDFLR_StructureElement* ContentOnBackgroundAbove(const ColumnContext& context) {
  // A column has its own neighbours beside it, so the search starts from the section that was
  // divided into columns.
  const CJXQDFLR_StructureElement* section =
      IsInColumnSection(context) ? FindAncestorIf(context.region, HasNoColumnSpan) : &context.region;
  if (!section) return nullptr;
  const CJXQDFLR_StructureElement* above = FindAdjacentColumnSection(*section, layout::Neighbour::kPrevious);
  if (!above || !GetRowColSpanRange(*above, Axis::Y).HasLength() ||
      !HasCode(*above, attr::kLRMode, LRMode::kBackground) || above->IsLeaf() ||
      Children(*above).size() != 2) {
    return nullptr;
  }
  const StructureSpan parts = Children(*above);
  // The part that carries kPlacement is passed over. When neither part carries it, the second is
  // taken.
  return parts[1]->HasAttr(attr::kPlacement) ? parts[0] : parts[1];
}

}  // namespace

// Filled at the first request and then held by the context. An empty list also stands for "not yet
// looked for", so a region without such a section above repeats the search at each call.
const CJXQDFLR_RangeList& ColumnContextNeighbourExtents(const ColumnContext& context) {
  CJXQDFLR_RangeList& extents = context.Keep<NeighbourExtents>().ranges;
  if (!extents.IsEmpty()) return extents;
  if (const CJXQDFLR_StructureElement* content = ContentOnBackgroundAbove(context)) {
    extents = ProjectElementsOnAxis(context, GetContentElementsDeep(*content), Axis::X);
    // Closes the small blanks inside the content, so that the gaps left over can be compared with
    // gutters.
    extents.MergeCloserThan(GetScaledGapTolerance(GetContextMinUnit(context), GapTolerance::kWide));
  }
  return extents;
}

bool NeighbourColumnGapMatches(const ColumnContext& context, const CJXQDFLR_RangeList& ranges, int gap) {
  // A copy, because the direction is set to that of the caller's ranges and the kept list has to
  // stay as it is.
  CJXQDFLR_RangeList above = ColumnContextNeighbourExtents(context);
  above.forward = ranges.forward;
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_FloatRange here = ranges.GapAt(gap);
  const int found = RangeListFindOverlappingGap(above, here);
  if (found < 0) return false;
  const CJXQDFLR_FloatRange there = above.GapAt(found);
  // The two gaps must be alike, and the lists must also align at the part they share. With a unit
  // of 10 the second test allows an offset of 2.
  return RangesMergeableWithGap(here, there, unit, 0.5f) &&
         RangeListsAlignAt(above, ranges, here.Intersection(there), 0.2f * unit);
}

// Walks away from the gap band by band. The null range for an unknown gap is what
// BandPairPhrasesAligned tests with IsValid, so it must stay distinct from a real run.
CJXQDFLR_FloatRange BandBesideGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                                  Neighbour side) {
  constexpr int kEnoughAlignedBands = 3;
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int above = bands.FindGap(gap);
  if (above < 0) return {};

  const int step = side == Neighbour::kAfter ? 1 : -1;
  // The leftmost start of the two bands at the gap; further bands are counted as aligned by this
  // edge.
  const float start = bands.items[above].cross_extent.United(bands.items[above + 1].cross_extent).lo;
  const float unit = GetContextMinUnit(context);
  const float large_gap = GetLargeGapThreshold(context);

  // Gap i lies between bands i and i + 1. For gap 2 the walk after it starts at band 3, the walk
  // before it at band 2.
  const int first = side == Neighbour::kAfter ? above + 1 : above;
  CJXQDFLR_FloatRange run = bands.items[first].extent;
  int aligned = 0;
  for (int band = first + step; band >= 0 && band < bands.Count(); band += step) {
    // The band is joined before the tests below, so the one that ends the walk is still part of
    // the run.
    run.Union(bands.items[band].extent);
    if (FloatNearlyEqual(bands.items[band].cross_extent.lo, start, unit) &&
        ++aligned >= kEnoughAlignedBands) {
      break;
    }
    // The smaller index names the gap just crossed in either direction: going down from band 3 to
    // 4 it is gap 3, going up from 2 to 1 it is gap 1.
    const CJXQDFLR_FloatRange crossed = bands.ranges.GapAt(std::min(band, band - step));
    if (crossed.Length() > large_gap &&
        !TestSpanAgainstProfile(bands.ranges, crossed, GapSides::kBoth, 1.5f, /*fallback=*/true)) {
      break;
    }
  }
  return run;
}

// Gathers the phrases of all lines in the runs on both sides and compares them as two sets of
// columns. The longer run serves as the pattern, since more lines show the columns more surely.
bool BandPairPhrasesAligned(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_FloatRange before = BandBesideGap(context, gap, Neighbour::kBefore);
  const CJXQDFLR_FloatRange after = BandBesideGap(context, gap, Neighbour::kAfter);
  if (!before.IsValid() || !after.IsValid()) return false;

  CJXQDFLR_RangeList phrases_before, phrases_after;
  std::vector<const ColumnTextLine*> read_on;
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, before.United(after));
  for (const ColumnTextLine& line : lines) {
    if (LineHasRObjSucInlineGap(context, line)) read_on.push_back(&line);
    // A line that merely touches the run before the gap counts to that side.
    const bool lies_before = RangesOverlap(line.extent, before, Touching::Counts);
    (lies_before ? phrases_before : phrases_after).AddAll(GetLinePhraseSegments(context, line));
  }

  const bool after_is_longer = after.Length() > before.Length();
  const CJXQDFLR_RangeList& of_longer = after_is_longer ? phrases_after : phrases_before;
  const CJXQDFLR_RangeList& of_shorter = after_is_longer ? phrases_before : phrases_after;
  const float tolerance = 0.2f * GetContextMinUnit(context);
  if (of_longer.IsEmpty() ||
      !RangeListsCorrespond(of_longer, of_shorter, Counts::kMayDiffer, 0.5f, Unmatched::kRefused) ||
      RangeListAnyGapNear(of_longer, of_shorter, tolerance)) {
    return false;
  }
  // There is at least one line here, since of_longer has phrases, so the two counts cannot both be
  // zero.
  if (read_on.size() == lines.size()) return true;
  const CJXQDFLR_FloatRange gutters = RangeListGapEnvelope(of_longer);
  // With a mixture of lines the demands rise: as many phrases on both sides, matching edges, and
  // at least one line in read_on that reaches across all gutters. If read_on is empty, the answer
  // is no.
  return of_longer.Count() == of_shorter.Count() &&
         RangeListsMatchAll(of_longer, of_shorter, tolerance, Align::StartsOrEnds) &&
         std::ranges::any_of(
             read_on, [&](const ColumnTextLine* line) { return line->cross_extent.Contains(gutters); });
}

bool AllSpanWordsSatisfy(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                         const CJXQDFLR_FloatRange& span,
                         base::FunctionRef<bool(const CJXQ_WideString&)> test) {
  // A second test that accepts everything leaves the decision to the test of single texts.
  return AllSpanWordsSatisfy(context, band, span, test,
                             [](const std::vector<CJXQ_WideString>&) { return true; });
}

bool AllSpanWordsSatisfy(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                         const CJXQDFLR_FloatRange& span,
                         base::FunctionRef<bool(const CJXQ_WideString&)> test,
                         base::FunctionRef<bool(const std::vector<CJXQ_WideString>&)> test_all) {
  std::vector<CJXQ_WideString> texts;
  for (LineItem& part : CollectLinePartsInSpan(context, span, band)) {
    // An empty piece fails like a refused one and ends the search, so test_all sees a list only
    // when each text in it has passed.
    if (part.text.IsEmpty() || !test(part.text)) return false;
    texts.push_back(std::move(part.text));
  }
  return !texts.empty() && test_all(texts);
}

// Walks from the stretch in one direction, gathering columns to decide where to stop, and then
// works out the gaps afresh from all bands reached.
std::optional<BandGroup> ExtendGroupAcrossBands(const ColumnContext& context,
                                                const CJXQDFLR_FloatRange& start, Neighbour direction) {
  constexpr int kMaxBands = 5;
  constexpr int kEnoughBands = 3;
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const CJXQDFLR_IntRange over = IndicesOver(bands.ranges, start);
  if (!over.HasLength()) return {};

  const float region_width = RegionLengthAlong(context, Axis::X);
  const float gutter = GetSizeScaledGapLimit(GetContextMinUnit(context));
  const int step = direction == Neighbour::kBefore ? -1 : 1;
  CJXQDFLR_FloatRange reached;
  CJXQDFLR_RangeList columns;
  int count = 0;
  // Upwards the walk starts at the first band under the stretch, downwards at the last. For bands
  // 2 and 3 it goes 2, 1, 0 or 3, 4, 5.
  for (int i = step < 0 ? over.begin : over.end - 1; i >= 0 && i < bands.Count(); i += step) {
    const ColumnBlock& band = bands.items[i];
    reached.Union(band.extent);
    if (!SubBlocksLineAligned(context, band, 0.75f)) break;
    const float widest = band.profile.ExtremeGap(Extreme::kLargest);
    // Gaps far narrower than the band's widest do not count as gutters. With a gutter limit of 8
    // and a widest gap of 40 the bound is 10, so a gap of 9 is dropped.
    columns.AddAll(WithoutGapsBelow(band.profile, std::max(gutter, 0.25f * widest)));
    ++count;
    const bool fills_region = columns.Count() == 1 && columns.Front().Length() > 0.85f * region_width;
    // Once two columns show, the fourth band ends the walk; otherwise the sixth does. A single
    // piece over more than 85% of the region ends it at once, as no gutter is left to follow.
    if (count > kMaxBands || fills_region || (columns.Count() >= 2 && count > kEnoughBands)) break;
  }

  BandGroup group{reached, MergeBlocksRangesInto(context, bands.Over(reached))};
  if (group.gaps.IsEmpty()) return {};
  return group;
}

bool ColumnsAgreeWithAncestor(const ColumnContext& context, const CJXQDFLR_RangeList& ranges,
                              const std::vector<ColumnBlock>& blocks) {
  return FollowsParentColumns(context, ranges, blocks, /*loose=*/true) &&
         AncestorSplitSuggestsColumns(context);
}

bool IsSeparableOneLineBand(const ColumnContext& context, const CJXQDFLR_RangeList& ranges,
                            std::span<const ColumnBlock> blocks, float font_size) {
  const CJXQDFLR_FloatRange band = GetBlocksSpan(blocks);
  if (!IsBelowOneAndQuarterOf(font_size, band.Length()) ||
      FindAncestor(context.region, StructureType::kTable)) {
    return false;
  }

  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, band);
  // The size test must come first, as the pair is read from the last two items.
  if (line && LineHasRObjSucInlineGap(context, *line) && line->items.size() >= 2 &&
      IsJoinedCharPair(*(line->items.end() - 2), line->items.back())) {
    return false;
  }
  if (context.CutsSingleLines() && IsInFlowChart(context)) return true;

  // Short pieces far apart, of which one is as long as a word.
  const float covered = ranges.TotalLength(), blank = ranges.TotalGap();
  // Asks for nearly as much blank as text: 55 of blank to 60 of text gives 0.92 and passes, 50
  // gives 0.83 and does not.
  if (blank / covered > 0.85f) {
    // With a font size of 10 and pieces that stretch over 200, the widest gap must exceed 50 and
    // the longest piece 15.
    const float wide_gap = std::max(2 * font_size, 0.25f * ranges.Extent().Length());
    if (ranges.ExtremeGap(Extreme::kLargest) > wide_gap &&
        ranges.ExtremeLength(Extreme::kLargest) > 1.5f * font_size) {
      for (size_t i = 1; i < blocks.size(); ++i) {
        // One pair of neighbours out of line is enough to cut. If all pairs align, the header key
        // test below decides.
        if (!AreBlocksLineAligned(blocks[i - 1], blocks[i], 0.55f,
                                  {.same_count = true, .check_sizes = true})) {
          return true;
        }
      }
    }
  }
  return IsHeaderKeyBand(context, band);
}

}  // namespace layout::ColumnSplit
