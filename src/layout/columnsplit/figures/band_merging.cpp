/*
 * Joins neighbouring figure bands wherever the gap between them lies within one figure.
 * MergeFigureBands picks the passes by axis: bands of lines are joined over aligned stacks, then
 * around large graphics, then over underlines, while columns are joined over rules that cross
 * them. A last pass asks IsGapInsideFigure about the gaps that are left. The passes change the
 * shared bands in place, so a later pass sees what the earlier ones merged, and gap indices hold
 * just until the next merge.
 */
#include "layout/columnsplit/figures/band_merging.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/band_checks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/rule_band.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {
namespace {

void MergeInside(FigureBands& bands, const CJXQDFLR_RangeList& figures) {
  std::vector<int> gaps;
  for (int i = 0; i < bands.GapCount(); ++i) {
    if (figures.ContainsRange(bands.ranges.GapAt(i))) gaps.push_back(i);
  }
  MergeFigureBandsAcrossGaps(bands, gaps);
}

// ---- Equal pieces one below the other, such as a column of icons

bool IsAlignedElementStack(const ColumnContext& context, ElementSpan elements) {
  const float unit = GetContextMinUnit(context);
  CJXQDFLR_FloatRange starts, ends;
  CJXQDFLR_RangeList rows;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    if (box.IsInvalid()) continue;
    starts.AddValue(box.left);
    ends.AddValue(box.right);
    rows.InsertRange(box.Vertical());
  }
  // Pieces must stand close for their own height: with a unit of 10 and a tallest row of 15, the
  // limit is min(8, 4.5) = 4.5. When the ranges of the left and the right edges do not overlap,
  // some vertical strip runs through all the pieces; one of the two sides must also line up within
  // half a unit.
  const float widest = std::min(0.8f * unit, 0.3f * rows.ExtremeLength(Extreme::kLargest));
  return rows.ExtremeGap(Extreme::kLargest) < widest && !RangesOverlap(starts, ends) &&
         (starts.Length() < 0.5f * unit || ends.Length() < 0.5f * unit);
}

void MergeBandsOverAlignedStacks(const ColumnContext& context, FigureBands& bands) {
  // The graphics of all bands are pooled first, since the pieces of a stack lie in different bands
  // and no single band would show it.
  ElementList graphics;
  for (const FigureBand& band : bands.items) {
    graphics.insert(graphics.end(), band.graphics.elements.begin(), band.graphics.elements.end());
  }
  CJXQDFLR_RangeList stacks;
  for (const ElementList& group : GroupElementsByExactIndexRuns(graphics)) {
    if (IsAlignedElementStack(context, group)) stacks.InsertRange(BoxOf(context, group).Vertical());
  }
  MergeInside(bands, stacks);
}

// ---- Graphics with text on them, and what goes on above and below

bool IsTextInsideLargeGraphic(const ColumnContext& context, const FigureBand& band) {
  if (band.text.across.IsEmpty() || band.graphics.across.IsEmpty()) return false;
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_RangeList drawn = band.DrawnAcross();
  // The drawn part must be wide: with a unit of 10 and a box 200 across, at least max(80, 50) =
  // 80. The text has to be covered in both directions, and a band that already counts as a figure
  // is left out.
  return drawn.Extent().Length() >= std::max(0.4f * Across(context.box, band.axis).Length(), 5 * unit) &&
         drawn.ExtremeGap(Extreme::kLargest) <= 0.3f * unit &&
         RangeListCoversAll(band.graphics.across, band.text.across, 0.3f * unit) &&
         RangeListCoversAll(band.DrawnOwn(), band.text.own, 0.3f * unit) &&
         !AreFigureBandBlocksFigures(context, band);
}

bool HaveSameColumns(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float tolerance) {
  const CJXQDFLR_RangeList both = UniteRangeLists(a, b);
  for (int i = 0; i < both.GapCount(); ++i) {
    if (RangeListsAlignAt(a, b, both.GapAt(i), tolerance)) return true;
  }
  return RangeListMatchRatio(a, b, tolerance, Align::StartsOrEnds) > 0.66f;
}

// The farthest band that is as wide as this one, with the rows of text that continue it; -1 for none.
int FindJoinPartnerItem(const ColumnContext& context, const FigureBands& bands, int from, int step) {
  const float unit = GetContextMinUnit(context), tolerance = 0.4f * unit;
  const CJXQDFLR_FloatRange own = bands.items[from].DrawnAcross().Extent();
  const CJXQDFLR_FloatRange reach = own.Inflated(0.2f * unit, 0.2f * unit);
  int partner = -1;
  // Bands with nothing drawn or with holes are stepped over, but text that sticks out past the
  // reach ends the walk, as nothing beyond it is taken for the same figure.
  for (int i = from + step; i >= 0 && i < bands.Count(); i += step) {
    const FigureBand& band = bands.items[i];
    if (!band.text.across.IsEmpty() && !reach.Contains(band.text.across.Extent())) break;
    const CJXQDFLR_RangeList drawn = band.DrawnAcross();
    if (drawn.IsEmpty() || drawn.ExtremeGap(Extreme::kLargest) > tolerance) continue;
    // The braced list makes std::minmax return values; its two-argument form would return
    // references to the temporary lengths.
    const auto [shorter, longer] = std::minmax({own.Length(), drawn.Extent().Length()});
    if (shorter >= 0.85f * longer &&
        RangesWithinDistance(own, drawn.Extent(), tolerance, Align::StartsAndEnds)) {
      partner = i;
    }
  }
  if (partner < 0) return -1;

  CJXQDFLR_RangeList phrases = CollectSpanPhraseSegments(context, bands.items[partner].extent);
  if (phrases.IsEmpty()) return partner;
  const bool is_full = context.edition() == Edition::Full;
  const float wide = GetLargeGapThreshold(context) * (is_full && phrases.Count() == 1 ? 0.9f : 1.0f);
  // The second walk carries the partner on over rows whose phrases share columns with it, until a
  // wide gap or a change of columns stops it.
  for (int i = partner + step; i >= 0 && i < bands.Count(); i += step) {
    const FigureBand& band = bands.items[i];
    // This is the gap on the side of the partner: for i = 4 it is gap 3 when stepping forward and
    // gap 4 when stepping back.
    const CJXQDFLR_FloatRange gap = bands.ranges.GapAt(std::min(i, i - step));
    if ((gap.Length() > wide &&
         TestSpanAgainstBlockProfile(context, band.axis, gap, GapSides::kBoth, 1.5f, true)) ||
        RangeListAnyGapNear(phrases, band.text.across, tolerance)) {
      break;
    }
    const CJXQDFLR_RangeList more = CollectSpanPhraseSegments(context, band.extent);
    if (!HaveSameColumns(phrases, more, tolerance)) break;
    // In the full edition later rows are compared with the phrases of all rows accepted so far,
    // otherwise with those of the first partner alone.
    if (is_full) phrases.AddAll(more);
    partner = i;
  }
  return partner;
}

void MergeBandsAroundGraphicBlocks(const ColumnContext& context, FigureBands& bands) {
  CJXQDFLR_RangeList figures;
  for (int i = 0; i < bands.Count(); ++i) {
    const FigureBand& band = bands.items[i];
    if (figures.ContainsRange(band.extent)) continue;
    const ColumnBlock* block = nullptr;
    const bool qualifies = IsTextInsideLargeGraphic(context, band) ||
                           ((block = FindSingleBlockOverlapping(context, band.extent, band.axis)) &&
                            IsDiscreteTBRowBlock(context, *block));
    if (!qualifies) continue;
    for (const int step : {1, -1}) {
      const int partner = FindJoinPartnerItem(context, bands, i, step);
      if (partner >= 0) figures.InsertRange(bands.ranges.At(partner).United(bands.ranges.At(i)));
    }
  }
  // A figure that takes in the full height of the box would separate nothing, so the bands stay as
  // they are.
  if (figures.IsEmpty() || figures.ContainsRange(context.box.Vertical())) return;
  MergeInside(bands, figures);
  // This has to follow the merge, as the extents tested are those of the joined bands.
  for (FigureBand& band : bands.items) {
    if (figures.ContainsRange(band.extent) && !HasFigureBandMergedGaps(context, band)) band.is_grouped = true;
  }
}

// ---- Rules that belong to the text below a gap, or run across one

void MergeBandsOverUnderlines(const ColumnContext& context, FigureBands& bands) {
  const float limit = 0.6f * GetContextMinUnit(context);
  std::vector<CJXQDFLR_FloatRange> underlines;  // from the top down
  for (const RuleBand& rule : GetContextBlockList(context, Axis::Y)) {
    if (rule.kind == RuleBand::Kind::kOfText && rule.element_extent.Length() <= limit) {
      underlines.push_back(rule.element_extent);
    }
  }
  if (underlines.empty()) return;
  std::vector<int> gaps;
  size_t next = 0;
  for (int i = 0; i < bands.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = bands.ranges.GapAt(i);
    if (gap.Length() > limit) continue;
    // Gap and widening together measure exactly the limit: with a limit of 6, a gap of 2 gains 4
    // on the side of the next band.
    const CJXQDFLR_FloatRange reach = gap.Inflated(limit - gap.Length(), 0);
    // Gaps and underlines both run downwards, so the cursor need not go back. After a break it
    // stays on the matching rule, which the next gap may test again.
    for (; next < underlines.size() && underlines[next].hi >= reach.lo; ++next) {
      const CJXQDFLR_FloatRange& rule = underlines[next];
      if (rule.lo <= reach.hi && RangesOverlap(rule, reach) && !RangesOverlap(rule, bands.ranges.At(i)) &&
          RangesOverlap(rule, bands.ranges.At(i + 1))) {
        gaps.push_back(i);
        break;
      }
    }
  }
  MergeFigureBandsAcrossGaps(bands, gaps);
}

void MergeColumnsOverRules(const ColumnContext& context, FigureBands& columns) {
  const std::span<const RuleBand> rules = GetContextBlockList(context, Axis::Y);
  if (rules.empty()) return;
  const float limit = 0.6f * GetContextMinUnit(context);
  std::vector<int> gaps;
  for (int i = 0; i < columns.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = columns.ranges.GapAt(i);
    const auto meets = [&](const FigureBand& column, const RuleBand& rule) {
      return RangeListAnyOverlaps(column.rules.across, rule.extent, Touching::DoesNotCount);
    };
    if (gap.Length() <= limit && std::ranges::any_of(rules, [&](const RuleBand& rule) {
          return meets(columns.items[i], rule) && meets(columns.items[i + 1], rule) &&
                 rule.profile.ContainsRange(gap);
        })) {
      gaps.push_back(i);
    }
  }
  MergeFigureBandsAcrossGaps(columns, gaps);
}

}  // namespace

void MergeFigureBands(const ColumnContext& context, FigureBands& bands) {
  if (bands.Count() < 2) return;
  if (bands.items[0].axis == Axis::Y) {
    MergeBandsOverAlignedStacks(context, bands);
    MergeBandsAroundGraphicBlocks(context, bands);
    MergeBandsOverUnderlines(context, bands);
  } else {
    MergeColumnsOverRules(context, bands);
  }
  const bool is_irregular = HasIrregularFigureGap(context, bands);
  std::vector<int> gaps;
  for (int i = 0; i < bands.GapCount(); ++i) {
    // The pair holds references into bands.items, so merging waits until the loop is over.
    const BandPair pair{bands.items[i], bands.items[i + 1], bands.ranges.GapAt(i)};
    if (IsGapInsideFigure(context, pair, is_irregular)) gaps.push_back(i);
  }
  MergeFigureBandsAcrossGaps(bands, gaps);
}

}  // namespace layout::ColumnSplit
