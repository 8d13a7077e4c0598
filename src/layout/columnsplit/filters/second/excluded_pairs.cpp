// Bands that stay apart although their columns would fit.
//
//   text text text    text text text
//   text text text    text text text
//
//             Results                   <- a title, a ruled table, a figure or a grid begins something new
//   text text text    text text text
//
// There are two lists of reasons. Those in `kPairsApart` look at the two bands as they are now, when some may
// have been joined. Those in `kOriginalPairsApart` look at the bands that the region had before: a heading is
// no longer seen once it is part of a larger band. Either edition leaves out some of the second list.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/filters/second/columns_go_on.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/relations/centred_title.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/grids/grid_layouts.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

// ---- By what the two bands cover

// The gap of a profile that holds a range; null for none.
CJXQDFLR_FloatRange GapAround(const CJXQDFLR_RangeList& profile, const CJXQDFLR_FloatRange& range) {
  return profile.GapAt(IndexOfGapHolding(profile, range));
}

// A gutter is wide in one band and a blank between words in the other, where text runs across it.
bool HasMisalignedProfileGap(const Gap& gap) {
  const ColumnContext& context = gap.Region();
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_RangeList& columns = GapContextRangesForAxis(context, Axis::X);
  if (columns.ExtremeGap(Extreme::kLargest) > 0.3f * unit) return false;
  return std::ranges::any_of(Gaps(columns), [&](const RangeGap& gutter) {
    const CJXQDFLR_FloatRange above = GapAround(gap.Before().profile, gutter.range);
    const CJXQDFLR_FloatRange below = GapAround(gap.After().profile, gutter.range);
    return std::max(above.Length(), below.Length()) >= 0.6f * unit &&
           std::min(above.Length(), below.Length()) <= 0.3f * unit &&
           !RangesMergeableWithGap(above, below, unit, 0.5f) &&
           !IsGapCleanAcrossLines(context, gap.WithBlocks(), gutter.range);
  });
}

// A single line with pieces of several rows, beside a band of one row: its gaps don't fit those of the band.
bool IsTallLineBlockPair(const Gap& gap) {
  const ColumnContext& context = gap.Region();
  if (gap.Width() < 1.5f * context.line_gap) return false;
  const bool above_is_taller = gap.Before().extent.Length() > gap.After().extent.Length();
  const ColumnBlock& tall = above_is_taller ? gap.Before() : gap.After();
  const ColumnBlock& thin = above_is_taller ? gap.After() : gap.Before();
  if (tall.extent.Length() < 2 * tall.font_size || thin.extent.Length() > 1.2f * thin.font_size) return false;
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, tall.extent);
  if (!line) return false;

  const CJXQDFLR_FloatRange covered = thin.profile.Extent();
  bool crosses_text = false, lies_beside = false;
  for (const RangeGap& space : Gaps(line->item_ranges)) {
    if (space.Width() < 0.5f * line->font_size ||
        RangeListsCorrespond(line->items[space.index].profile, line->items[space.index + 1].profile,
                             Counts::kMustBeEqual, 0.75f, Unmatched::kRefused)) {
      continue;
    }
    crosses_text |= covered.Contains(space.range) &&
                    !RangeFitsInGap(thin.profile, space.range, thin.font_size, BeyondEnds::kIsNoGap);
    lies_beside |= !RangesOverlap(covered, space.range);
  }
  return crosses_text && lies_beside;
}

// ---- By what the gap tells

// Whether columns are in line across the gap, or nothing else speaks for two sections.
bool AreProfilesWeaklySeparated(const Gap& gap) {
  const ColumnContext& context = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const float tolerance = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_RangeList above = WithoutGapsBelow(a.profile, GetBlockProfileGapLimit(context, a));
  const CJXQDFLR_RangeList below = WithoutGapsBelow(b.profile, GetBlockProfileGapLimit(context, b));
  // A list may begin there. The blank beside its bullets is no gutter; one beside marks far off is.
  const float unit = GetContextMinUnit(context);
  const bool may_begin_list = gap.Width() <= GetWideGapThreshold(context);
  const auto is_beside_bullets = [&](const RangeGap& gutter) {
    return may_begin_list && std::min(gutter.before.Length(), gutter.after.Length()) <= unit &&
           gutter.Width() <= 3 * unit;
  };
  const auto lies_in_gutter = [&](const CJXQDFLR_RangeList& text, const CJXQDFLR_RangeList& columns) {
    return std::ranges::any_of(Gaps(columns), [&](const RangeGap& gutter) {
      return !is_beside_bullets(gutter) && RangeNearList(gutter.range, text, tolerance);
    });
  };
  const bool text_lies_in_gutter = lies_in_gutter(below, above) || lies_in_gutter(above, below);
  constexpr PerEdition<bool> kCoveredValuesPart{.full = true, .lite = false};
  if (text_lies_in_gutter && !BandPairPhrasesAligned(context, gap.Range()) &&
      IsValueCoverFOGapRelation(context, gap.Range()) == kCoveredValuesPart[context.edition()]) {
    return false;
  }
  if (IsDelmGapRelation(context, gap.Range())) return false;
  if (!IsLargeGapRelation(context, gap.Range()) || !IsFontSizeDiffRelation(context, gap.Range())) {
    return gap.Width() <= GetWideGapThreshold(context);
  }
  if (IsRGapAlignedRelation(context, gap.Range())) return true;
  const CJXQDFLR_RangeList both = UniteRangeLists(above, below);
  return std::ranges::any_of(Gaps(both), [&](const RangeGap& gutter) {
    return RangeListsAlignAt(above, below, gutter.range, tolerance);
  });
}

// From a line on, itself included, the first whose text stands on both sides of a gutter as it does here.
const ColumnTextLine* FindLineBesideGutter(const ColumnContext& context, const ColumnTextLine& from,
                                           const RangeGap& gutter, Neighbour direction) {
  const float tolerance = 0.2f * GetContextMinUnit(context);
  for (const ColumnTextLine* line = &from; line; line = NeighbourLine(context, *line, direction)) {
    if (FlanksMatchProfile(gutter.before, gutter.after, line->profile, tolerance)) return line;
  }
  return nullptr;
}

// The first column has the same text in both bands, such as "Total" or a unit: they are rows of one list.
bool HasParallelItemPairAcrossGap(const Gap& gap, const CJXQDFLR_RangeList& both) {
  const ColumnContext& context = gap.Region();
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const float unit = GetContextMinUnit(context);
  const std::optional<LinesBeside> lines = LinesBesideGap(context, gap.Range());
  if (!lines) return false;
  return std::ranges::any_of(Gaps(both), [&](const RangeGap& gutter) {
    if (!a.cross_extent.Contains(gutter.range) || !b.cross_extent.Contains(gutter.range) ||
        !RangesMergeableWithGap(GapAround(a.profile, gutter.range), GapAround(b.profile, gutter.range), unit,
                                0.5f) ||
        !FlanksMatchProfile(gutter.before, gutter.after, a.profile, 0.2f * unit) ||
        !FlanksMatchProfile(gutter.before, gutter.after, b.profile, 0.2f * unit)) {
      return false;
    }
    const ColumnTextLine* above = FindLineBesideGutter(context, lines->above, gutter, Neighbour::kBefore);
    const ColumnTextLine* below = FindLineBesideGutter(context, lines->below, gutter, Neighbour::kAfter);
    if (!above || !below || above->kinds.IsYes(LineKind::kContentsEntry) ||
        below->kinds.IsYes(LineKind::kContentsEntry)) {
      return false;
    }
    const std::optional<LineItem> first = MergeLineItemsInSpan(*above, gutter.before);
    const std::optional<LineItem> second = MergeLineItemsInSpan(*below, gutter.before);
    return first && second && first->profile.Count() == 1 && second->profile.Count() == 1 &&
           LinesShareFirstLastChar(std::array{first->text, second->text});
  });
}

bool IsStrongSeparatorPair(const Gap& gap) {
  const ColumnContext& context = gap.Region();
  const CJXQDFLR_FloatRange range = gap.Range();
  if (gap.Width() < 0.5f * GetContextMinUnit(context) ||
      (!IsLargeGapRelation(context, range) && !IsFontSizeDiffRelation(context, range)) ||
      (WereWrittenAsGroup(context, range) && !IsDelmGapRelation(context, range)) ||
      IsMergeableGapRelation(context, range) || AreProfilesWeaklySeparated(gap)) {
    return false;
  }
  const ColumnBlock &a = gap.Before(), &b = gap.After();
  const CJXQDFLR_RangeList both = UniteRangeLists(a.profile, b.profile);
  const bool has_columns = std::ranges::any_of(Gaps(both), [&](const RangeGap& gutter) {
    return a.cross_extent.Contains(gutter.range) && b.cross_extent.Contains(gutter.range) &&
           IsRowWiseReadingAcrossSpan(context, a, b, gutter.range);
  });
  return !has_columns && !HasParallelItemPairAcrossGap(gap, both);
}

// ---- By the bands of the region, before any were joined. `above` is the one above the gap.

struct OriginalGap {
  const ColumnContext& context;
  const ColumnStrips& bands;
  int above;

  CJXQDFLR_FloatRange Range() const { return bands.ranges.GapAt(above); }
  const ColumnBlock& Above() const { return bands.items[above]; }
  const ColumnBlock& Below() const { return bands.items[above + 1]; }
};

bool IsHeadingGap(const OriginalGap& gap) { return IsHeadingGapRelation(gap.context, gap.Range()); }
bool EndsRuledTable(const OriginalGap& gap) { return IsBorderTBGapRelation(gap.context, gap.Range()); }
bool EndsFigure(const OriginalGap& gap) { return IsText2ExclusiveFigureRelation(gap.context, gap.Range()); }
bool PartsRowsOfGrid(const OriginalGap& gap) { return IsGridLayoutGap(gap.context, gap.Range()); }
bool IsBesideTableHead(const OriginalGap& gap) {
  return IsSectTBHeaderBlock(gap.context, gap.Above()) || IsSectTBHeaderBlock(gap.context, gap.Below());
}

// A line of its own, above or below text that fills the region and has columns beyond the line.
bool IsOneRowBlockApart(const OriginalGap& gap) {
  const ColumnContext& context = gap.context;
  const float unit = GetContextMinUnit(context);
  if (gap.Range().Length() < GetLargeGapThreshold(context) ||
      !TestSpanAgainstBlockProfile(context, Axis::Y, gap.Range(), GapSides::kBoth, 1.5f, /*fallback=*/true)) {
    return false;
  }
  const bool above_is_row = IsBelowOneAndQuarterOf(unit, gap.Above().extent.Length());
  if (above_is_row == IsBelowOneAndQuarterOf(unit, gap.Below().extent.Length())) return false;
  const ColumnBlock& row = above_is_row ? gap.Above() : gap.Below();
  const ColumnBlock& text = above_is_row ? gap.Below() : gap.Above();

  const float most_of_region = std::max(0.75f * context.box.Width(), 5 * unit);
  if (text.profile.ExtremeGap(Extreme::kLargest) > 0.2f * unit &&
      text.profile.ExtremeLength(Extreme::kLargest) < most_of_region) {
    return false;
  }
  return text.profile.TotalLength() >= most_of_region &&
         RangeListCoversAll(text.profile, text.text_profile, 0.2f * unit) &&
         ExtendGroupAcrossBands(context, row.extent, above_is_row ? Neighbour::kBefore : Neighbour::kAfter);
}

// A title in the middle, with all columns below it (or above it) centred on it too.
bool IsBesideCentredTitle(const OriginalGap& gap) {
  const std::optional<CentredTitle> title = FindCentredTitle(gap.context, gap.bands, gap.above);
  return title && title->is_centred &&
         (!MergedBlocksGaps(gap.context, gap.bands.Over(title->rows, Touching::DoesNotCount)).IsEmpty() ||
          title->StandsOverGutter());
}

// A line that runs over a ruled table and the columns beside it.
bool IsBesideRuledCell(const OriginalGap& gap) {
  const ColumnContext& context = gap.context;
  const bool above_is_thinner = gap.Above().extent.Length() < gap.Below().extent.Length();
  const ColumnBlock& row = above_is_thinner ? gap.Above() : gap.Below();
  const ColumnBlock& other = above_is_thinner ? gap.Below() : gap.Above();
  if (!BlockIsOneLineThick(context, row) || BlockIsOneLineThick(context, other)) return false;

  const int longest = other.line_profile.ExtremeLengthIndex(Extreme::kLargest);
  const CJXQDFLR_FloatRange rules = other.line_profile.At(longest);
  if (!(rules.Length() >= std::max(0.33f * other.cross_extent.Length(), 2.5f * GetContextMinUnit(context)))) {
    return false;
  }
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, row.extent);
  if (!line || !LineHasRObjSucInlineGap(context, *line) ||
      !RangesOverlap(rules, line->cross_extent, Touching::DoesNotCount)) {
    return false;
  }
  const ColumnBlock& divided = Divided(context, other);
  const int piece = IndexOfRangeHolding(divided.profile, rules);
  if (piece < 0 || !IsRuledTableBlock(context, divided.sub_blocks[piece])) return false;

  const CJXQDFLR_RangeList gutters = PairMergedGaps(context, other, row);
  if (!gutters.IsEmpty() && !line->cross_extent.Contains(gutters.Extent()) &&
      0.85f * context.box.Width() > divided.sub_blocks[piece].extent.Length()) {
    return false;
  }
  return std::ranges::any_of(gutters, [&](const CJXQDFLR_FloatRange& gutter) {
    return !IsCompositeDelmInlineGapOver(context, *line, gutter);
  });
}

constexpr Rule<bool(const Gap&)> kPairsApart[] = {
    {"bands apart: text over a gutter", HasMisalignedProfileGap},
    {"bands apart: tall line", IsTallLineBlockPair},
    {"bands apart: strong gap", IsStrongSeparatorPair},
};

constexpr Rule<bool(const OriginalGap&)> kOriginalPairsApart[] = {
    {"bands apart: heading", IsHeadingGap, kFullOnly},
    {"bands apart: centred title", IsBesideCentredTitle, kLiteOnly},
    {"bands apart: head of a table", IsBesideTableHead, kLiteOnly},
    {"bands apart: single line", IsOneRowBlockApart},
    {"bands apart: ruled table", EndsRuledTable, kFullOnly},
    {"bands apart: ruled cell", IsBesideRuledCell, kLiteOnly},
    {"bands apart: figure", EndsFigure, kFullOnly},
    {"bands apart: rows of a grid", PartsRowsOfGrid, kFullOnly},
};

}  // namespace

bool FlanksMatchProfile(const CJXQDFLR_FloatRange& before, const CJXQDFLR_FloatRange& after,
                        const CJXQDFLR_RangeList& profile, float tolerance) {
  const CJXQDFLR_FloatRange left = RangeListSpanOverlapping(profile, before);
  const CJXQDFLR_FloatRange right = RangeListSpanOverlapping(profile, after);
  return RangesWithinDistance(left, before, tolerance, Align::StartsOrEnds) &&
         RangesWithinDistance(right, after, tolerance, Align::StartsOrEnds) && !RangesOverlap(left, right);
}

std::optional<LinesBeside> LinesBesideGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int above = IndexOfGapHolding(lines, gap);
  if (above < 0 || above + 1 >= static_cast<int>(context.lines.size())) return {};
  return LinesBeside{context.lines[above], context.lines[above + 1]};
}

bool IsExcludedPair(const Gap& gap) {
  const ColumnContext& context = gap.Region();
  if (AnyOf(context.job(), kPairsApart, gap)) return true;
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int above = bands.FindGap(gap.Range());
  return above >= 0 && AnyOf(context.job(), kOriginalPairsApart, OriginalGap{context, bands, above});
}

}  // namespace layout::ColumnSplit
