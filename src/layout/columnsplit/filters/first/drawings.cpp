// Gaps inside things that were drawn: figures, formulas, bar codes, music.

#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

// Picks out the gaps between blocks that belong to one drawing, formula, bar code or piece of
// music, so that they do not part columns. The functions that take a GapRun work out facts about
// the whole region first, leave early when these rule the case out, and then close single gaps.
// Those that take one Gap just return a verdict. Evidence comes mainly from the bands, the
// region's blocks along Y, supported by drawn rules and by how text lines align or run across a
// gap.
constexpr float kMaxBands = 0.66f;

// Limits the bands to the rows beside the gap, so drawings further up or down have no say. The
// result is a view and must not outlive the blocks behind it.
std::span<const ColumnBlock> BandsAcross(const Gap& gap) {
  return CollectBlocksOverlapping(gap.Region(), gap.RowsAcross(), Axis::Y);
}

// ---- Text in figures

// The text of a block lies on its picture.
bool HasTextOnPicture(const ColumnBlock& block, const CJXQDFLR_FloatRange& picture, float unit) {
  // With a unit of 10 and a largest text range of 12, the picture must be longer than 18, and the
  // graphics must cover the text to within 2.
  return picture.Length() > 1.5f * std::max(block.text_profile.ExtremeLength(Extreme::kLargest), unit) &&
         RangeListCoversAll(block.graphic_profile, block.text_profile, 0.2f * unit);
}

// A picture as high as one of the columns stands beside content that does not line up with it.
bool HasPictureBesideText(const Gap& gap, const ColumnBlock& block, const ColumnBlock& other,
                          const CJXQDFLR_FloatRange& picture, float unit) {
  if (!(picture.Length() > 1.5f * std::max(block.font_size, unit))) return false;
  const CJXQDFLR_FloatRange band = picture.Inflated(0.2f * unit, 0.2f * unit);
  // Rows that do correspond suggest labels that go with the drawing, so a high picture alone is
  // not enough to hold the gap open.
  return (band.Contains(gap.Before().cross_extent) || band.Contains(gap.After().cross_extent)) &&
         !RangeListsCorrespond(block.profile, other.profile, Counts::kMayDiffer, 0.75f, Unmatched::kAllowed);
}

// ---- Formulas

bool IsOrdinaryColumn(const ColumnContext& region, const ColumnBlock& block, float unit) {
  const MatchCount aligned =
      LineEdgeAlignRatio(region, block.extent, block.cross_extent, Align::StartsOrEnds, 0.2f * unit);
  // A share of exactly 0.75 falls short, and at least three lines must align, so two lines that
  // happen to match make no column.
  return aligned.Share() > 0.75f && aligned.matched > 2;
}

bool IsFormulaBlockBeside(const Gap& gap, float unit) {
  return gap.FontSize() >= gap.Width() && !IsOrdinaryColumn(gap.Region(), gap.Before(), unit) &&
         !IsOrdinaryColumn(gap.Region(), gap.After(), unit) &&
         std::ranges::any_of(BandsAcross(gap),
                             [&](const ColumnBlock& band) { return IsFormulaBlock(gap.Region(), band); });
}

// The region was cut off at a gap that a line of the section around it runs across.
bool IsRegionInsideParentLine(const ColumnContext& region) {
  const CJXQDFLR_FloatRange extent = ColumnContextAxisExtent(region, Axis::X);
  // A region without a parent context gives null here, and the answer is then no.
  const ColumnContext* parent = LookupColumnContext(region.region.GetOwner());
  return extent.HasLength() && parent && std::ranges::any_of(parent->lines, [&](const ColumnTextLine& line) {
           return line.cross_extent.Contains(extent);
         });
}

// "a + b = c        (12)", in nearly all lines.
bool AreFormulaLineBreaks(const Gap& gap) {
  const ColumnContext& region = gap.Region();
  size_t tails = 0, formula_breaks = 0;
  for (const LineGapPair& pair : gap.Spaces()) {
    if (!IsBracketedLineTail(region, pair)) continue;
    ++tails;
    formula_breaks += TestInlineGap(region, pair, SpaceKind::kFormulaNumber);
  }
  // If every space is a bracketed tail, one formula number is enough. Otherwise the tails must
  // exceed 66% and each must be a formula number: of 10 spaces, 7 such tails pass and 6 do not.
  return formula_breaks > 0 && (tails == gap.Spaces().size() ||
                                (tails > kMaxBands * gap.Spaces().size() && formula_breaks == tails));
}

}  // namespace

void CJXQDFLR_AltText_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const float unit = GetContextMinUnit(region);
  const CJXQDFLR_FloatRange span = GetBlocksSpan(run.Blocks());
  const std::span<const ColumnBlock> bands = CollectBlocksOverlapping(region, span, Axis::Y);
  const auto is_figure = [&](const ColumnBlock& band) { return IsFigureBand(region, band); };
  // Goes on when at least half of the bands are figures: 2 of 4 will do, 1 of 3 will not.
  if (bands.empty() || 2 * std::ranges::count_if(bands, is_figure) < std::ssize(bands)) return;

  const float widest = std::max(GetProfileGapLimit(region, run.Ranges(), Axis::X), unit);
  run.CloseIf([&](const Gap& gap) {
    const float width = gap.Width();
    const ColumnBlock &a = gap.Before(), &b = gap.After();
    const CJXQDFLR_FloatRange picture_a = RangeListExtremeRange(a.graphic_profile, Extreme::kLargest);
    const CJXQDFLR_FloatRange picture_b = RangeListExtremeRange(b.graphic_profile, Extreme::kLargest);
    // The wider the gap, the less it takes to keep it open. With a limit of 12, a gap of 13 stays
    // open at once, one of 9 if text lies on a picture, and one of 5 only if a high picture stands
    // beside unrelated rows.
    if (width > widest ||
        (width > 0.67f * widest &&
         (HasTextOnPicture(a, picture_a, unit) || HasTextOnPicture(b, picture_b, unit))) ||
        (width > 0.33f * widest && (HasPictureBesideText(gap, a, b, picture_a, unit) ||
                                    HasPictureBesideText(gap, b, a, picture_b, unit)))) {
      return false;
    }
    return std::ranges::any_of(bands,
                               [&](const ColumnBlock& band) {
                                 return band.cross_extent.Contains(gap.Range()) || is_figure(band);
                               }) &&
           (!IsGapCleanAcrossLines(region, span, gap.Range()) ||
            AreBlocksLineAligned(a, b, 0.55f, {.allow_unmatched = true}));
  });
}

void CJXQDFLR_DotLine_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const std::span<const RuleBand> rules = GetContextBlockList(region, Axis::Y);
  if (rules.empty()) return;
  const CJXQDFLR_FloatRange span = GetBlocksSpan(run.Blocks());
  run.CloseIf([&](const Gap& gap) {
    // The rule must run through the whole gap: one that is interrupted there does not cross it.
    const bool is_crossed = std::ranges::any_of(rules, [&](const RuleBand& rule) {
      return RangesOverlap(rule.extent, span, Touching::Counts) && rule.profile.ContainsRange(gap.Range());
    });
    // While secondary gaps are built, a crossing rule is the only evidence. Otherwise the bands
    // are asked as well.
    if (is_crossed || region.building_secondary_gaps) return is_crossed;
    return std::ranges::any_of(CollectBlocksOverlapping(region, span, Axis::Y), [&](const ColumnBlock& band) {
      return Recognize(region, band, LocalQuestion::kFiguresRunOn, gap.Range());
    });
  });
}

bool CJXQDFLR_BarCode_FOFilter(const Gap& gap) {
  // The limit does not sink below 6: a unit of 8 would give 4.8 and so yields 6, a unit of 20
  // yields 12.
  return gap.Width() <= std::max(0.6f * GetContextMinUnit(gap.Region()), 6.0f) &&
         HasGraphicsOrRules(gap.Before()) && HasGraphicsOrRules(gap.After()) &&
         std::ranges::any_of(BandsAcross(gap), [&](const ColumnBlock& band) {
           return Recognize(gap.Region(), band, LocalQuestion::kBarCode, gap.Range());
         });
}

bool CJXQDFLR_SucFigureGapFilter(const Gap& gap) {
  if (!HasGraphicsOrRules(gap.Before()) || !HasGraphicsOrRules(gap.After())) return false;
  const std::span<const ColumnBlock> bands = BandsAcross(gap);
  const auto running_on = std::ranges::count_if(bands, [&](const ColumnBlock& band) {
    return Recognize(gap.Region(), band, LocalQuestion::kFiguresRunOn, gap.Range());
  });
  // Rounding down lets few bands decide: 1 of 1, 2 of 3 or 3 of 4 must run on. Without bands the
  // result is false.
  return running_on > std::floor(kMaxBands * bands.size());
}

void CJXQDFLR_FormulaGapFilter(GapRun& run) {
  // Worked out once, as it holds for the whole run. It turns off just the test for formula
  // numbers; a formula block beside the gap still closes it.
  const bool may_end_in_number =
      !IsRegionInsideParentLine(run.Region()) ||
      !FollowsParentColumns(run.Region(), run.Ranges(), run.Blocks(), /*loose=*/false);
  run.CloseIf([&](const Gap& gap) {
    return IsFormulaBlockBeside(gap, GetContextMinUnit(run.Region())) ||
           (may_end_in_number && AreFormulaLineBreaks(gap));
  });
}

void CJXQDFLR_UnsperateBlockGapFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  CJXQDFLR_FloatRange music;
  for (const ColumnBlock& band : GapContextVectorForAxis(region, Axis::Y)) {
    if (IsMusicChordsBlock(region, band)) music.Union(band.cross_extent);
  }
  if (!music.HasLength()) return;
  run.CloseIf([&](const Gap& gap) {
    // Music anywhere in the region also closes gaps outside its range, if they are not clean
    // across the lines.
    return music.Contains(gap.Range()) || !IsGapCleanAcrossLines(region, gap.RowsAcross(), gap.Range());
  });
}

}  // namespace layout::ColumnSplit
