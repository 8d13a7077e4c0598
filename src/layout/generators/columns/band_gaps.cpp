/*
 * Tells whether a blank parts what stands on its two sides. PairGapConfirmed judges pieces side by
 * side, DoesGapPartBands two bands of lines one below the other. The latter puts the bands and
 * their gap into a BandPair and runs it through two tables of rules: the first is asked at any
 * width of the gap, the second only once the gap is wide. The two questions meet in HoldsColumns,
 * which uses PairGapConfirmed on the pieces inside a band. No state is kept from one call to the
 * next.
 */
#include "layout/generators/columns/band_gaps.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/figures/covers/figure_record.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/framework/verdicts.h"

namespace layout {

using namespace ColumnSplit;

namespace {

// A single line beside a column: the blanks above and below it must be no wider than between lines, or it
// belongs to the column.
bool StandsInLargeBlank(const ColumnContext& context, const CJXQDFLR_RangeList& column,
                        const CJXQDFLR_FloatRange& line) {
  // Without neighbours both blanks stay invalid, which the branches below have to tell from a
  // blank that was found.
  const auto [before, after] = RangeListNeighbours(column, line).value_or(RangeNeighbours{});
  const float wide = GetWideGapThreshold(context);
  if (context.edition() == Edition::Lite) {
    // Exactly one of the blanks must exist, so the line has to stand at an end of the column.
    // Between two neighbours the answer is no, however wide the blanks are.
    return before.IsValid() != after.IsValid() && (before.IsValid() ? before : after).Length() > wide;
  }
  // The blank after the line is measured only if there is none before it. A wide one still does
  // not count if the text on both sides was written as a group.
  const CJXQDFLR_FloatRange& blank = before.IsValid() ? before : after;
  return blank.Length() > wide && !WereWrittenAsGroup(context, blank);
}

// ---- Bands that are different things, however narrow the gap

struct BandPair {
  // References: a pair must not outlive the two blocks. DoesGapPartBands makes one on its stack
  // for the length of a call.
  const ColumnBlock &above, &below;
  const CJXQDFLR_FloatRange gap;
};

// The band below is tested only if the one above fails.
template <class Test>
bool IsEither(const ColumnContext& context, const BandPair& bands, Test test) {
  return test(context, bands.above) || test(context, bands.below);
}

// A short line over a picture that begins further in: neither has anything beside it.
bool StandOverEachOther(const ColumnBlock& band, int gap) {
  // Joins the rows covered by the pieces up to the gap, and those of the pieces after it. Rows 0
  // to 12 on the left and 14 to 90 on the right do not meet, so nothing stands side by side; 0 to
  // 20 and 14 to 90 do.
  CJXQDFLR_FloatRange before, after;
  for (int i = 0; i < std::ssize(band.sub_blocks); ++i)
    (i <= gap ? before : after).Union(band.sub_blocks[i].profile.Extent());
  return !before.Intersects(after);
}

// Relies on sub_blocks running in step with the ranges of the profile: gap number i lies between
// sub-blocks i and i + 1. One gap that passes the three tests makes the band one with columns.
bool HoldsColumns(const ColumnContext& context, const ColumnBlock& band) {
  return std::ranges::any_of(Gaps(band.profile), [&](const RangeGap& gap) {
    const float limit =
        GetAdjacentBlocksGapLimit(context, band, band.sub_blocks, gap.index, context.box.Width(),
                                  GapTolerance::kWide, /*by_line_height=*/true, GetContextMinUnit(context));
    return gap.Width() > limit &&
           PairGapConfirmed(context, band.sub_blocks[gap.index], band.sub_blocks[gap.index + 1]) &&
           !StandOverEachOther(band, gap.index);
  });
}

// Columns in one band are enough, even if the same ones go on in the other.
bool HasColumns(const ColumnContext& context, const BandPair& bands) {
  return IsEither(context, bands, HoldsColumns);
}

bool IsGapOfFigure(const ColumnContext&, const BandPair& bands) {
  return bands.above.joined_over_figure || bands.below.joined_over_figure;
}

bool IsBesideHeading(const ColumnContext& context, const BandPair& bands) {
  return IsHeadingGapRelation(context, bands.gap);
}

bool IsBesideDiagram(const ColumnContext& context, const BandPair& bands) {
  return IsEither(context, bands, IsInspDiagramBlock);
}

// Only the band below is asked. A footer that is the upper one of the pair parts nothing by this
// rule.
bool IsAboveFooter(const ColumnContext& context, const BandPair& bands) {
  return IsFooterBlock(context, bands.below);
}

bool IsBesideMusic(const ColumnContext& context, const BandPair& bands) {
  return IsEither(context, bands, IsMusicChordsBlock);
}

bool IsBesideBarCode(const ColumnContext& context, const BandPair& bands) {
  return IsEither(context, bands, IsBarCodeBlock);
}

// The callers differ in the flag: IsBesideFloat wants confirmed figures only, FloatCoverSpansPair
// takes the others as well.
std::vector<const FigureRecord*> FloatingFigures(const ColumnContext& context, bool only_confirmed) {
  return CollectFigureCoversByFlags(context, FigureKind::kFloatsInText, only_confirmed);
}

// The figure has to hold a band in its full height. One from 100 to 300 holds a band from 120 to
// 280, but not one from 90 to 280.
bool IsBesideFloat(const ColumnContext& context, const BandPair& bands) {
  return IsLargeGapRelation(context, bands.gap) &&
         std::ranges::any_of(FloatingFigures(context, /*only_confirmed=*/true),
                             [&](const FigureRecord* figure) {
                               return figure->extent.Contains(bands.above.extent) ||
                                      figure->extent.Contains(bands.below.extent);
                             });
}

// Only one of them has graphics, which fill it. A picture may touch the line above it: then that line faces
// the gap, and belongs to the text beyond.
bool GraphicBlockBeside(const ColumnContext& context, const BandPair& bands) {
  const auto has_graphics = [](const ColumnBlock& band) {
    return !band.graphic_profile.IsEmpty() || !band.line_profile.IsEmpty();
  };
  if (has_graphics(bands.above) == has_graphics(bands.below) ||
      bands.gap.Length() < 0.5f * GetContextMinUnit(context)) {
    return false;
  }
  const ColumnBlock& band = has_graphics(bands.above) ? bands.above : bands.below;
  // Pictures and lines go into one list, so that parts which overlap are not counted twice in the
  // total length.
  CJXQDFLR_RangeList covered = ProjectElementsOnAxis(context, band.graphic_elements, band.axis);
  covered.AddAll(ProjectElementsOnAxis(context, band.line_elements, band.axis));
  const CJXQDFLR_FloatRange graphics = covered.Extent();
  // The graphics may lie on either side of the gap, and the larger difference is the distance. For
  // a gap from 100 to 110 and graphics from 112 to 200 these are 2 and -100, so it is 2.
  const float distance = std::max(graphics.lo - bands.gap.hi, bands.gap.lo - graphics.hi);
  if (distance > 0.5f * GetContextMinUnit(context)) return false;
  // In a band 80 high the graphics must cover at least 60. A highlight colour across the band
  // still rules it out.
  return covered.TotalLength() >= 0.75f * band.extent.Length() &&
         !GetHighlightColorInSpan(context, band, band.cross_extent);
}

// Text flows around a figure in one of them; the columns that it leaves go on in the other.
bool FloatCoverSpansPair(const ColumnContext& context, const BandPair& bands) {
  const std::vector<const FigureRecord*> figures = FloatingFigures(context, /*only_confirmed=*/false);
  if (figures.empty()) return false;
  // A second division of the region, in which the same gap has to be found again. The index then
  // gives the strips on its two sides: items[index] before it, items[index + 1] after it.
  const ColumnStrips& around = ColumnContextBuildSecondaryGaps(context);
  const int index = around.FindGap(bands.gap);
  if (index < 0) return false;

  const float tolerance = 0.2f * GetContextMinUnit(context);
  // The strip `beside` lies on the same side of the gap as `other`. It must overlap that band,
  // have a gap that fits the profile of `band`, and share a figure with `other`. The two calls
  // below swap the roles, as the figure may stand in either band.
  const auto continues = [&](const ColumnBlock& band, const ColumnBlock& other, const ColumnBlock& beside) {
    return RangesOverlap(other.extent, beside.extent, Touching::DoesNotCount) &&
           std::ranges::any_of(
               BlockMergedRanges(context, beside),
               [&](const CJXQDFLR_FloatRange& gap) { return RangeNearList(gap, band.profile, tolerance); }) &&
           std::ranges::any_of(figures, [&](const FigureRecord* figure) {
             return RangesOverlap(figure->extent, other.extent, Touching::DoesNotCount) &&
                    RangesOverlap(figure->extent, beside.extent, Touching::DoesNotCount);
           });
  };
  return continues(bands.above, bands.below, around.items[index + 1]) ||
         continues(bands.below, bands.above, around.items[index]);
}

// One yes is enough, and the width of the gap is no condition of the table itself; a few rules
// look at it on their own. Rows marked kFullOnly do not apply to the lite edition.
constexpr Rule<bool(const ColumnContext&, const BandPair&)> kDifferentThings[] = {
    {"band with columns", HasColumns},
    {"gap of a figure", IsGapOfFigure},
    {"heading", IsBesideHeading, kFullOnly},
    {"diagram", IsBesideDiagram},
    {"footer", IsAboveFooter},
    {"music", IsBesideMusic},
    {"bar code", IsBesideBarCode},
    {"floating figure", IsBesideFloat, kFullOnly},
    {"graphics beside text", GraphicBlockBeside},
    {"text around a figure", FloatCoverSpansPair, kFullOnly},
};

// ---- A wide gap

bool IsThin(const ColumnBlock& band) { return band.extent.Length() < 1.2f * band.font_size; }

// Two lines that stand close, such as a name with an address.
bool IsNarrowTwoLineBlock(const ColumnContext& context, const ColumnBlock& band) {
  // At a size of 10 the band must be more than 12 and less than 20 high: too much for one line,
  // too little for two with ordinary spacing. The test for empty has to come before front().
  return band.extent.Length() > 1.2f * band.font_size && band.extent.Length() < 2 * band.font_size &&
         band.profile.Count() == 1 && !Divided(context, band).sub_blocks.empty() &&
         Divided(context, band).sub_blocks.front().profile.Count() == 1;
}

bool DifferInKind(const ColumnContext& context, const BandPair& bands) {
  // Bands without text have no size. The lite edition takes them for different from any text.
  constexpr Editions kNeedsText = kFullOnly;
  // With sizes 10 and 0 the full edition stops at the next line, while the lite one goes on and
  // finds 10 larger than twice 0.
  const auto [smaller, larger] = std::minmax({bands.above.font_size, bands.below.font_size});
  if (kNeedsText[context.edition()] && !(smaller > kEpsilon)) return false;
  // The thin band and the one with wide gaps need not be the same. By size alone, 24 beside 10
  // differs, and 20 beside 10 does not.
  return ((IsThin(bands.above) || IsThin(bands.below)) &&
          (bands.above.has_wide_gaps || bands.below.has_wide_gaps)) ||
         larger > 2 * smaller;
}

// Stricter than the caller, which lets a gap in at the plain threshold: if that is 12, the gap
// must be wider than 18 here, and stand out against its surroundings too.
bool StandsOut(const ColumnContext& context, const BandPair& bands) {
  return bands.gap.Length() > 1.5f * GetWideGapThreshold(context) &&
         TestSpanAgainstBlockProfile(context, Axis::Y, bands.gap, GapSides::kBoth, 1.5f, /*fallback=*/true);
}

bool IsBesideTwoCloseLines(const ColumnContext& context, const BandPair& bands) {
  return IsEither(context, bands, IsNarrowTwoLineBlock);
}

constexpr Rule<bool(const ColumnContext&, const BandPair&)> kReasonsAtWideGap[] = {
    {"bands of other type", DifferInKind},
    {"widest gap around", StandsOut},
    {"two close lines", IsBesideTwoCloseLines},
};

}  // namespace

// Says yes unless one of two particular patterns is found, so a pair that fits neither counts as
// parted by a gutter.
bool PairGapConfirmed(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b) {
  const float size = GetCommonFontSize(a, b, GetContextMinUnit(context));
  const bool b_is_shorter = b.covered_length < a.covered_length;
  const ColumnBlock &shorter = b_is_shorter ? b : a, &longer = b_is_shorter ? a : b;
  // These need no closer look. At a size of 10, a shorter block that covers more than 30 is a
  // column in its own right; blocks without a size cannot be measured against one.
  if (size <= kEpsilon || shorter.covered_length > 3 * size ||
      AreBlocksLineAligned(a, b, 0.75f, {.check_sizes = true})) {
    return true;
  }
  const CJXQDFLR_RangeList common = IntersectRangeLists(a.profile, b.profile);
  // The shorter block covers less than one line, and meets the longer one in a single place. The
  // count of 1 also makes sure that Front() has something to return.
  if (size > shorter.covered_length && common.Count() == 1 &&
      StandsInLargeBlank(context, longer.profile, common.Front())) {
    return false;
  }
  // The other pattern: a single low piece beside a block whose smallest piece is under a fifth of
  // its size, so below 2 at a size of 10, with as many common ranges as the longer block has
  // pieces.
  const bool is_among_specks = shorter.font_size > shorter.covered_length && shorter.profile.Count() == 1 &&
                               longer.profile.ExtremeLength(Extreme::kSmallest) < 0.2f * longer.font_size &&
                               longer.profile.Count() == common.Count();
  return !is_among_specks;
}

// The order of the tables matters: differences in kind part the bands at any gap, and only then is
// width considered.
bool DoesGapPartBands(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& below,
                      const CJXQDFLR_FloatRange& gap) {
  const BandPair bands{above, below, gap};
  if (AnyOf(context.job(), kDifferentThings, context, bands)) return true;
  const float wide = GetWideGapThreshold(context);
  // A threshold of practically zero means that there is no measure for wide; without this check
  // every gap would pass as one.
  return wide >= kEpsilon && wide <= gap.Length() && AnyOf(context.job(), kReasonsAtWideGap, context, bands);
}

}  // namespace layout
