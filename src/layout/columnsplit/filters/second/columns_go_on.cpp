// Two bands of lines belong together when their columns go on from one to the other:
//
//   text text text    text text text
//   text text text    text text text
//                                        <- a heading on the left leaves a blank on both sides,
//   Heading           text text text        but the gutter is the same above and below
//   text text text    text text text
//
// So the bands are joined for a trial. The gutters that remain then must be there in both, or what lacks them
// must be explained by the bands around.
//
// There are three filters: a strict one for bands with the same wide gutter, one that also weighs the bands
// beyond, and one for a column that goes on alone after the others have ended.

#include "layout/columnsplit/filters/second/columns_go_on.h"

#include <algorithm>

#include "base/limits.h"
#include "base/work_limits.h"
#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/context/trial_budget.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"

namespace layout::ColumnSplit {
namespace {

// ---- May the two be joined at all?

float GetPairAlignTolerance(const ColumnBlock& a, const ColumnBlock& b) {
  if (b.extent.Length() > 1.2f * b.font_size) {
    return GetScaledGapTolerance(GetCommonFontSize(a, b), GapTolerance::kWide);
  }
  return std::max(GetScaledGapTolerance(b.font_size, GapTolerance::kWide), 0.75f * a.font_size);
}

// Whether a band has text where short phrases in the other one leave a gap.
bool ArePhraseProfilesAligned(const ColumnBlock& phrases, const ColumnBlock& other, float tolerance) {
  return HasUnmatchedGap(phrases.phrase_profile, other.profile, GetBlockOwnGapLimit(phrases),
                         1.5f * phrases.font_size, tolerance);
}

// Phrases far apart go on in phrases at the same places, or not at all.
bool DoPhrasesDisagree(const ColumnBlock& a, const ColumnBlock& b) {
  const bool a_has_phrases = a.kinds.IsYes(BlockKind::kPhrase),
             b_has_phrases = b.kinds.IsYes(BlockKind::kPhrase);
  if (!a_has_phrases && !b_has_phrases) return false;
  const ColumnBlock &first = a_has_phrases ? a : b, &second = a_has_phrases ? b : a;
  float tolerance = GetPairAlignTolerance(first, second);
  bool disagree = ArePhraseProfilesAligned(first, second, tolerance);
  if (a_has_phrases && b_has_phrases) {
    const float other_tolerance = GetPairAlignTolerance(second, first);
    disagree = disagree || ArePhraseProfilesAligned(second, first, other_tolerance);
    tolerance = std::min(tolerance, other_tolerance);
  }
  return disagree && !RangeListsShareGap(first.phrase_profile, second.profile, tolerance,
                                         0.2f * GetCommonFontSize(a, b), Align::StartsAndEnds);
}

bool IsCandidatePair(const Gap& gap) {
  const ColumnContext& context = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  return !IsBarCodeBlock(context, a) && !IsBarCodeBlock(context, b) && !IsFooterBlock(context, b) &&
         !IsMusicChordsBlock(context, a) && !IsMusicChordsBlock(context, b) && !DoPhrasesDisagree(a, b) &&
         !IsExcludedPair(gap);
}

// ---- Are the gutters of both explained?

CJXQDFLR_FloatRange GapBetween(const ColumnBlock& a, const ColumnBlock& b) {
  return FloatRangeGapBetween(a.extent, b.extent);
}

// Whether the text beside a gutter reads on from one band to the next, on each side where both have text.
bool IsTextAlignedAcrossFOGap(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                              const CJXQDFLR_FloatRange& gutter) {
  const ColumnBlock& whole_a = Divided(context, a);
  const ColumnBlock& whole_b = Divided(context, b);
  bool found = false;
  for (const Beside side : {Beside::kBefore, Beside::kAfter}) {
    const int in_a = RangeListFindAdjacent(whole_a.profile, gutter, side);
    const int in_b = RangeListFindAdjacent(whole_b.profile, gutter, side);
    if (in_a < 0 || in_b < 0) continue;
    const ColumnBlock &above = whole_a.sub_blocks[in_a], &below = whole_b.sub_blocks[in_b];
    if (!AreRangesJoinableByGap(context, above.index_range, below.index_range) &&
        ApplyToLinesInSpan(context, above.cross_extent.United(below.cross_extent),
                           above.extent.United(below.extent))
            .IsNull()) {
      return false;
    }
    found = true;
  }
  return found;
}

// Whether the lines beside the gap read on downwards within a column, and not across the gutter.
bool IsFOGapReadAcrossColumns(const ColumnContext& context, const CJXQDFLR_RangeList& columns,
                              const CJXQDFLR_FloatRange& gutter, const CJXQDFLR_FloatRange& gap) {
  const std::optional<LinesBeside> lines = LinesBesideGap(context, gap);
  const int left = IndexOfGapHolding(columns, gutter);
  if (!lines || left < 0 || IsRObjSucInlineGapOver(context, lines->above, gutter) ||
      IsRObjSucInlineGapOver(context, lines->below, gutter)) {
    return false;
  }
  const CJXQDFLR_FloatRange band = lines->above.extent.United(lines->below.extent);
  return !ApplyToLinesInSpan(context, band, columns.At(left)).IsNull() ||
         !ApplyToLinesInSpan(context, band, columns.At(left + 1)).IsNull();
}

// In a region of few columns, whether the text reads on beside every gutter that cuts through one of them.
bool AreFOGapsExplained(const Gap& gap, const CJXQDFLR_RangeList& gutters) {
  constexpr PerEdition<int> kMostColumns{.full = 4, .lite = 3};
  const ColumnContext& context = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  CJXQDFLR_RangeList columns = GapContextRangesForAxis(context, Axis::X);
  float limit = GetProfileGapLimit(context, columns, a.axis);
  if (columns.ExtremeGap(Extreme::kLargest) < limit) {
    limit = std::min(limit, gutters.ExtremeLength(Extreme::kSmallest) - kEpsilon);
  }
  columns.MergeCloserThan(limit);
  if (columns.Count() < 2 || columns.Count() > kMostColumns[context.edition()]) return false;

  const float tolerance = std::clamp(0.2f * GetContextMinUnit(context), 0.5f, 5.0f);
  const CJXQDFLR_RangeList pieces = RangeListSplitByGaps({a.cross_extent.United(b.cross_extent)}, gutters);
  bool found = false;
  for (const CJXQDFLR_FloatRange& gutter : gutters) {
    if (RangeNearList(gutter, columns, tolerance) ||
        (!a.cross_extent.Contains(gutter) && !b.cross_extent.Contains(gutter))) {
      continue;
    }
    const bool both_have_text = !a.text_profile.IsEmpty() && !b.text_profile.IsEmpty();
    if (!IsRowWiseReadingAcrossSpan(context, a, b, gutter) &&
        !(both_have_text && IsTextAlignedAcrossFOGap(context, a, b, gutter)) &&
        !IsFOGapReadAcrossColumns(context, pieces, gutter, GapBetween(a, b)) &&
        !WereWrittenAsGroup(context, GapBetween(a, b))) {
      return false;
    }
    found = true;
  }
  return found;
}

// ---- Does a band that lacks the gutter belong to the other one?

// Whether their lines are in line at a gap, or at the ends.
bool AreBlocksEdgeAligned(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b) {
  const CJXQDFLR_RangeList in_a = GetLineProfilesInSpan(context, a.extent);
  const CJXQDFLR_RangeList in_b = GetLineProfilesInSpan(context, b.extent);
  const CJXQDFLR_RangeList both = UniteRangeLists(in_a, in_b);
  if (both.IsEmpty()) return false;
  const float tolerance = std::clamp(0.3f * b.font_size, 0.5f, 3.0f);
  const auto align_at = [&](const CJXQDFLR_FloatRange& probe) {
    return RangeListsAlignAt(in_a, in_b, probe, tolerance);
  };
  constexpr float kHair = 0.1f;  // points
  const CJXQDFLR_FloatRange extent = both.Extent();
  return std::ranges::any_of(Gaps(both), [&](const RangeGap& gap) { return align_at(gap.range); }) ||
         align_at({extent.lo - kHair, extent.lo}) || align_at({extent.hi, extent.hi + kHair});
}

// Whether a band has a gutter that the other one fills, or that they don't have together.
bool HasUnsharedInnerGap(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                         const CJXQDFLR_RangeList& gutters) {
  const float tolerance = 0.2f * GetContextMinUnit(context);
  return std::ranges::any_of(
      MergedBlocksGaps(context, std::span(&a, 1)), [&](const CJXQDFLR_FloatRange& own) {
        return RangeNearList(own, b.profile, tolerance) || RangeListFindOverlapping(gutters, own) < 0;
      });
}

bool WasWrittenApart(const ColumnContext& context, const Gap& gap) {
  return gap.Width() > GetWideGapThreshold(context) &&
         !gap.Before().index_range.Intersects(gap.After().index_range) &&
         !WereWrittenAsGroup(context, gap.Range());
}

// A gutter that lies in neither band: they stand side by side, as two ends of a staircase. The bands beyond
// must not fit either of them better.
bool UncoveredGapTest(const Gap& gap, const CJXQDFLR_FloatRange& gutter) {
  const ColumnContext& context = gap.Region();
  if (gap.Before().index_range.end <= gap.After().index_range.begin) return false;
  const auto fits_better = [&](const Gap& beyond, const ColumnBlock& near, const ColumnBlock& far) {
    if (1.5f * beyond.Width() < gap.Width() &&
        (AreBlocksEdgeAligned(context, near, far) || WasWrittenApart(context, gap))) {
      return true;
    }
    if (!far.cross_extent.Contains(gutter)) return false;
    const std::optional<LinesBeside> lines = LinesBesideGap(context, beyond.Range());
    return lines && CanJoinLinesAcrossGap(context, lines->above, lines->below);
  };
  if (!gap.IsFirst()) {
    const Gap beyond = gap.Other(gap.Index() - 1);
    if (fits_better(beyond, gap.Before(), beyond.Before())) return false;
  }
  if (!gap.IsLast()) {
    const Gap beyond = gap.Other(gap.Index() + 1);
    if (fits_better(beyond, gap.After(), beyond.After())) return false;
  }
  return true;
}

// Whether the lines beside the gap were written in turns, or read on across the gutter.
bool DoLinesReadOnAround(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                         const CJXQDFLR_FloatRange& gutter) {
  const std::optional<LinesBeside> lines = LinesBesideGap(context, gap);
  if (!lines || lines->above.index_range.Intersects(lines->below.index_range)) return true;
  const CJXQDFLR_IntRange behind = SplitLineItemIndicesBySpan(lines->above, gutter).after;
  const CJXQDFLR_IntRange before = SplitLineItemIndicesBySpan(lines->below, gutter).before;
  return !AreRangesJoinedByKnownGap(context, behind, before);
}

// A gutter in one band only. `common` are those that remain with the next band on that side.
bool NeighbourGapTest(const Gap& gap, const CJXQDFLR_RangeList& common, const CJXQDFLR_RangeList& gutters,
                      const CJXQDFLR_FloatRange& gutter, Neighbour side) {
  constexpr float kMarkedlyWider = 1.6f;
  const ColumnContext& context = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const bool is_before = side == Neighbour::kBefore;
  const Gap beyond = gap.Other(is_before ? gap.Index() - 1 : gap.Index() + 1);
  const ColumnBlock& third = is_before ? beyond.Before() : beyond.After();
  const ColumnBlock &near = is_before ? a : b, &far = is_before ? b : a;  // from the third
  const float wide = GetWideGapThreshold(context);
  const bool beyond_is_wide = beyond.Width() > kMarkedlyWider * gap.Width() || beyond.Width() > wide;
  const bool is_wide = gap.Width() > kMarkedlyWider * beyond.Width() || gap.Width() > wide;
  const bool is_group = WereWrittenAsGroup(context, gap.Range());

  if (common.IsEmpty()) {
    if (is_wide || (!beyond_is_wide && !AreBlocksEdgeAligned(context, a, b)) ||
        (WereWrittenAsGroup(context, beyond.Range()) && !is_group)) {
      return false;
    }
    return context.edition() == Edition::Full || DoLinesReadOnAround(context, gap.Range(), gutter);
  }

  if (std::ranges::any_of(common, [&](const CJXQDFLR_FloatRange& shared) {
        return a.cross_extent.Contains(shared) && b.cross_extent.Contains(shared) &&
               third.cross_extent.Contains(shared);
      })) {
    return true;
  }
  const float size = GetCommonFontSize(a, b);
  if (is_wide) {
    if (gap.Width() <= size) return true;
    if (gap.Width() > wide) return false;
    if (IsLargeGapRelation(context, gap.Range()) && !is_group) {
      const bool share_objects =
          context.edition() == Edition::Lite || a.index_range.Intersection(b.index_range).Length() > 1;
      if (!IsRGapAlignedRelation(context, gap.Range()) || !share_objects) return false;
    }
    const int left = IndexOfGapHolding(common, gutter);
    if (left < 0) return true;
    const CJXQDFLR_FloatRange around = common.At(left).United(common.At(left + 1));
    return !RangesOverlap(around, a.cross_extent, Touching::DoesNotCount) ||
           !RangesOverlap(around, b.cross_extent, Touching::DoesNotCount) ||
           RangeListsAlignAt(a.profile, b.profile, gutter, 0.2f * size, /*alike=*/true);
  }
  if (beyond_is_wide) return true;
  if (HasUnsharedInnerGap(context, far, near, gutters)) return false;
  if (!third.cross_extent.Contains(gutters.Extent()) ||
      !RangesWithinDistance(near.cross_extent, third.cross_extent, 0.2f * size, Align::Starts)) {
    return true;
  }
  return RangesWithinDistance(far.cross_extent, third.cross_extent, size, Align::Starts);
}

// The same for the first and the last gap, where no band lies beyond.
bool EdgeGapTest(const Gap& gap, const CJXQDFLR_RangeList& gutters, Neighbour side) {
  const ColumnContext& context = gap.Region();
  const CJXQDFLR_FloatRange range = gap.Range();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const bool is_full = context.edition() == Edition::Full;
  if (IsFontSizeChangeAtGap(context, range, Axis::Y, 2)) {
    if (!AreBlocksEdgeAligned(context, a, b)) return false;
    if (is_full && IsLargeGapRelation(context, range) && gap.Width() > GetWideGapThreshold(context) &&
        a.index_range.end >= b.index_range.begin) {
      return false;
    }
  }
  const ColumnBlock &outer = side == Neighbour::kBefore ? b : a, &inner = side == Neighbour::kBefore ? a : b;
  if (HasUnsharedInnerGap(context, outer, inner, gutters)) {
    if (gap.Width() > std::max(1.5f * context.line_gap, GetLargeGapThreshold(context))) return false;
    const CJXQDFLR_FloatRange text_in_a = a.text_profile.Extent(), text_in_b = b.text_profile.Extent();
    if (std::ranges::none_of(gutters, [&](const CJXQDFLR_FloatRange& gutter) {
          return IsRowWiseReadingAcrossSpan(context, outer, inner, gutter) ||
                 (text_in_a.Contains(gutter) && text_in_b.Contains(gutter) &&
                  IsGapCleanAcrossLines(context, gap.WithBlocks(), gutter));
        })) {
      return false;
    }
  }
  return !is_full || !IsValueCoverFOGapRelation(context, range) || !IsDelmGapRelation(context, range);
}

// Whether a gap is no wider than the one beyond, if joining the band there leaves gutters and joining all
// three does not.
bool CheckNeighbourSide(const JoinedBands& joined, const Gap& gap, Neighbour side) {
  const bool is_before = side == Neighbour::kBefore;
  if (is_before ? gap.IsFirst() : gap.IsLast()) return true;
  const Gap beyond = gap.Other(is_before ? gap.Index() - 1 : gap.Index() + 1);
  const float margin = std::max(0.2f * GetContextMinUnit(gap.Region()), 3.5f);
  if (gap.Width() < std::max(1.5f * beyond.Width(), beyond.Width() + margin) + kEpsilon) return true;
  const ColumnBlock& third = is_before ? beyond.Before() : beyond.After();
  return joined.Gaps(gap.After(), third).IsEmpty() ||
         !joined.Gaps(gap.After(), third, gap.Before()).IsEmpty();
}

bool DoColumnsOfGroupGoOn(const JoinedBands& joined, const Gap& gap) {
  const ColumnContext& context = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const CJXQDFLR_RangeList& gutters = joined.Gaps(a, b);
  if (gutters.IsEmpty() || !CheckNeighbourSide(joined, gap, Neighbour::kBefore) ||
      !CheckNeighbourSide(joined, gap, Neighbour::kAfter) || !IsCandidatePair(gap)) {
    return false;
  }
  if (AreFOGapsExplained(gap, gutters) || HasFOGapBetweenLines(context, a, b, gutters)) return true;

  // The first gutter that they don't have in common decides.
  for (const CJXQDFLR_FloatRange& gutter : gutters) {
    const bool in_a = a.cross_extent.Contains(gutter), in_b = b.cross_extent.Contains(gutter);
    if (in_a && in_b) continue;
    if (!in_a && !in_b) return UncoveredGapTest(gap, gutter);
    if (in_a) {
      if (gap.IsLast()) return EdgeGapTest(gap, gutters, Neighbour::kAfter);
      const ColumnBlock& third = gap.Other(gap.Index() + 1).After();
      return NeighbourGapTest(gap, joined.Gaps(b, third, a), gutters, gutter, Neighbour::kAfter);
    }
    if (gap.IsFirst()) return EdgeGapTest(gap, gutters, Neighbour::kBefore);
    const ColumnBlock& third = gap.Other(gap.Index() - 1).Before();
    const CJXQDFLR_RangeList& below = joined.Gaps(b, third);
    return NeighbourGapTest(gap, below.IsEmpty() ? below : joined.Gaps(b, third, a), gutters, gutter,
                            Neighbour::kBefore);
  }
  return true;
}

// Both have the same wide gutter, or were written column by column.
bool DoColumnsGoOn(const JoinedBands& joined, const Gap& gap) {
  const ColumnContext& context = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const float unit = GetContextMinUnit(context);
  constexpr PerEdition<Extreme> kDeciding{.full = Extreme::kSmallest, .lite = Extreme::kLargest};
  const CJXQDFLR_FloatRange in_a = RangeListLargestGap(a.profile, kDeciding[context.edition()]);
  const CJXQDFLR_FloatRange in_b = RangeListLargestGap(b.profile, kDeciding[context.edition()]);
  const auto is_widest_of_both = [&](const CJXQDFLR_FloatRange& gutter) {
    return gutter.Length() >= GetScaledGapTolerance(unit, GapTolerance::kWide) && in_a.Contains(gutter) &&
           RangesOverlap(in_b, gutter) && RangesWithinDistance(in_a, in_b, 0.5f * unit, Align::StartsOrEnds);
  };
  const auto is_between_columns = [&](const CJXQDFLR_FloatRange& gutter) {
    return a.cross_extent.Contains(gutter) && b.cross_extent.Contains(gutter) &&
           IsRowWiseReadingAcrossSpan(context, a, b, gutter);
  };

  // A trial takes long, and most lines of text have no gap that could become such a gutter.
  const CJXQDFLR_RangeList both = UniteRangeLists(a.profile, b.profile);
  if (std::ranges::none_of(Gaps(both), [&](const RangeGap& between) {
        return is_widest_of_both(between.range) || is_between_columns(between.range);
      })) {
    return false;
  }
  const CJXQDFLR_RangeList& gutters = joined.Gaps(a, b);
  if (gutters.IsEmpty() || !IsCandidatePair(gap)) return false;
  if (is_widest_of_both(RangeListExtremeRange(gutters, Extreme::kLargest)) && gap.Range().IsValid() &&
      !TestSpanAgainstBlockProfile(context, Axis::Y, gap.Range(), GapSides::kEither, 1.5f,
                                   /*fallback=*/false)) {
    return true;
  }
  return std::ranges::any_of(gutters, is_between_columns);
}

void MarkJoined(ColumnBlock& joined) { joined.has_wide_gaps = true; }

// Each trial looks at all that the bands hold, and they grow while they are joined. On a page with thousands
// of rows in many columns that must end: the bands that are left then stay apart.
struct TrialBudget {
  base::WorkBudget left{base::limits::kTrialJoinsPerPage};
};

bool MayTry(const ColumnContext& context, std::initializer_list<const ColumnBlock*> bands) {
  int64_t pieces = 0;
  for (const ColumnBlock* band : bands) {
    const ColumnBlock& divided = Divided(context, *band);
    for (const ColumnBlock& piece : divided.sub_blocks) pieces += piece.profile.Count();
  }
  return SpendOnTrial<TrialBudget>(context, pieces);
}

const CJXQDFLR_RangeList kNoGaps;

// ---- Does only one column go on?

// One column ended far above, and all that follows up to the next wide blank fills another one:
//
//   text text text    text text text
//   text text text    text text text.
//   text text text
//
//   Heading
//   text text text
//
// Returns the gaps from this one up to that blank, or none.
CJXQDFLR_IntRange GapsInLongerColumn(const Gap& gap) {
  constexpr int kLeastLines = 3;
  const ColumnContext& context = gap.Region();
  const float wide = GetWideGapThreshold(context), unit = GetContextMinUnit(context);
  const ColumnBlock& above = gap.Before();
  CJXQDFLR_FloatRange rest, rows;
  CJXQDFLR_IntRange written;
  int end = gap.Index();
  for (; end < gap.Ranges().GapCount() && gap.Ranges().GapAt(end).Length() <= wide; ++end) {
    written.Union(gap.Blocks()[end + 1].index_range);
    rest.Union(gap.Blocks()[end + 1].cross_extent);
    rows.Union(gap.Blocks()[end + 1].extent);
  }
  if (end == gap.Index() || rows.Length() < kLeastLines * unit ||
      !above.cross_extent.Inflated(unit, unit).Contains(rest)) {
    return {};
  }
  const CJXQDFLR_RangeList columns =
      RangeListSplitByGaps({above.cross_extent}, MergedBlocksGaps(context, std::span(&above, 1)));
  const int own = RangeListFindOverlapping(columns, rest);
  if (columns.Count() < 2 || own < 0) return {};
  const CJXQDFLR_FloatRange column = columns.At(own);
  // The rows of a table may lack marks on the right, but these columns are narrow.
  if (column.Length() > 0.6f * above.cross_extent.Length()) return {};
  if (!column.Inflated(unit, unit).Contains(rest) || rest.Length() < 0.75f * column.Length()) return {};

  // The other columns ended far above, or were only begun when this one was complete. Drawings are painted in
  // any order.
  CJXQDFLR_IntRange before, after;
  bool end_far_above = true;
  for (const ColumnBlock& piece : Divided(context, above).sub_blocks) {
    const bool is_own = RangesOverlap(piece.extent, column);
    (is_own ? before : after).Union(piece.index_range);
    end_far_above &= is_own || piece.cross_extent.lo > rows.hi + 2 * wide;
  }
  const bool were_begun_later =
      !above.main_text_profile.IsEmpty() && before.end <= written.begin && written.end <= after.begin;
  if (!end_far_above && !were_begun_later) return {};
  return {gap.Index(), end};
}

}  // namespace

const CJXQDFLR_RangeList& JoinedBands::Gaps(const ColumnBlock& a, const ColumnBlock& b) const {
  if (!a.extent.IsValid() || !b.extent.IsValid() || UniteRangeLists(a.profile, b.profile).GapCount() == 0) {
    return kNoGaps;
  }
  const auto [found, is_new] = known_.try_emplace({a.extent.lo, a.extent.hi, b.extent.lo, b.extent.hi});
  if (is_new && MayTry(context_, {&a, &b})) found->second = PairMergedGaps(context_, a, b);
  return found->second;
}

const CJXQDFLR_RangeList& JoinedBands::Gaps(const ColumnBlock& a, const ColumnBlock& b,
                                            const ColumnBlock& c) const {
  if (!a.extent.IsValid() || !b.extent.IsValid() || !c.extent.IsValid()) return Gaps(a, b);
  const auto [found, is_new] =
      known_.try_emplace({a.extent.lo, a.extent.hi, b.extent.lo, b.extent.hi, c.extent.lo, c.extent.hi});
  if (is_new && MayTry(context_, {&a, &b, &c})) {
    ColumnBlock joined = JoinedForTrial(context_, a, b);
    found->second = PairMergedGaps(context_, c, joined);
  }
  return found->second;
}

void CJXQDFLR_StrictFOGap_SOFilter(GapRun& run) {
  const JoinedBands joined(run.Region());
  const auto test = [&](const Gap& gap) { return DoColumnsGoOn(joined, gap); };
  if (run.edition() == Edition::Full) {
    run.CloseOneByOneIf(test, MarkJoined);
  } else {
    run.CloseIf(test);
  }
}

void CJXQDFLR_GroupFOGap_SOFilter(GapRun& run) {
  const JoinedBands joined(run.Region());
  run.CloseOneByOneIf([&](const Gap& gap) { return DoColumnsOfGroupGoOn(joined, gap); }, MarkJoined);
}

void CJXQDFLR_LongerColumn_SOFilter(GapRun& run) {
  std::vector<int> inside;
  for (int index = 0; index < run.Ranges().GapCount(); ++index) {
    const CJXQDFLR_IntRange found = GapsInLongerColumn(run.GapAt(index));
    for (int gap = found.begin; gap < found.end; ++gap) inside.push_back(gap);
    index = std::max(index, found.end - 1);
  }
  run.Close(inside);
}

}  // namespace layout::ColumnSplit
