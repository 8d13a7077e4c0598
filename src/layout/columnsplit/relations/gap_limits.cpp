/*
 * Works out the limits and tolerances that the width of a gap is measured against: from a font
 * size alone, from the region, from a profile or from two neighbouring blocks. Both limits for a
 * pair go through LimitBetween, which gives the plain tolerance where IsStrictBlockPairGap finds a
 * reason for it, and otherwise the greatest of up to three limits. These three fall back on
 * GetBlockPairGapTolerance when none of their own cases fits. Nothing is stored here; the results
 * depend on the arguments and the context. The remaining functions check single blocks, compare a
 * gap with its neighbours and collect elements by class.
 */
#include "layout/columnsplit/relations/gap_limits.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/inline_gap_checks.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/elements/layers/element_class.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kSmallSize = 10.5f;                                 // up to which print counts as small
// The factor for a word gap drops just above this size, so the gap itself dips there: 5.4 at size
// 12, but 5 at size 12.5.
constexpr float kTextSize = 12;                                     // up to which it is running text
constexpr float kTitleSize = 18, kPosterSize = 36, kHugeSize = 60;  // up to which print has these sizes

// The blank between two words, for its size.
constexpr float WordGap(float size) { return size > kTextSize ? 0.4f : 0.45f; }

// Gaps between lines show in a column, gaps between words in a band of lines.
constexpr float LeastGap(float size, Axis axis) { return axis == Axis::X ? 0.1f : WordGap(size); }

// A quarter of the widest gap, held between `least` and one and a half sizes. At size 10 with a
// least of 0.45, widest gaps of 8, 40 and 100 give 4.5, 10 and 15.
float LimitAround(const CJXQDFLR_RangeList& profile, float size, float least) {
  const float quarter_of_widest = 0.25f * profile.ExtremeGap(Extreme::kLargest);
  return std::min(std::max(quarter_of_widest, least * size), 1.5f * size);
}

bool IsWide(const ColumnBlock& block, float size) { return block.extent.Length() > 5 * size; }

float ShorterCover(const ColumnBlock& a, const ColumnBlock& b) {
  return std::min(a.covered_length, b.covered_length);
}

// Whether two long columns stand beside each other, as in running text.
bool AreLongColumns(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b, float size) {
  // One well filled column is enough if both are wide. In a column section narrower ones pass too,
  // but then both have to be more than half filled and together reach over the region's full
  // height.
  const float of_a = a.profile.CoverageRatio(), of_b = b.profile.CoverageRatio();
  if ((of_a > 0.7f || of_b > 0.7f) && IsWide(a, size) && IsWide(b, size)) return true;
  return IsInColumnSection(context) && of_a > 0.5f && of_b > 0.5f &&
         a.cross_extent.United(b.cross_extent).Contains(context.box.Vertical());
}

// Whether nearly all lines go on in the other column with a blank as wide as between words.
bool AreRowsOfWords(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b, float size,
                    GapTolerance tolerance) {
  constexpr int kManyLines = 10;
  const int fewer = std::min(a.text_profile.Count(), b.text_profile.Count());
  if (fewer <= kManyLines) return false;
  const float word_gap = GetScaledGapTolerance(size, tolerance);
  const LineGapPairs pairs = CollectLinePairsAcrossGap(context, FloatRangeGapBetween(a.extent, b.extent),
                                                       a.cross_extent.United(b.cross_extent));
  const auto breaks = std::ranges::count_if(
      pairs, [word_gap](const LineGapPair& pair) { return pair.Range().Length() > word_gap; });
  // Measured against the longer column, so that a short one can't speak for it: with 12 and 20
  // lines, more than 12 pairs need a gap wider than between words.
  return breaks > 0.6f * std::max(a.text_profile.Count(), b.text_profile.Count());
}

// ---- The three limits of which a pair of blocks needs the greatest

float GetLineHeightGapLimit(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                            float size, GapTolerance tolerance) {
  // At size 10, two blocks of a single line (up to 12 covered) need 30, a few lines (up to 32)
  // need 7.5, and anything taller gets the plain tolerance.
  const float taller = std::max(a.covered_length, b.covered_length);
  if (taller > 3.2f * size) return GetBlockPairGapTolerance(context, a, b, tolerance, size);
  return taller > 1.2f * size ? 0.75f * size : 3 * size;
}

// A narrow column, of numbers or bullets, beside a wide one.
float GetWidthRatioGapLimit(const ColumnContext& context, const CJXQDFLR_FloatRange& gap,
                            const ColumnBlock& a, const ColumnBlock& b, float size, float reach,
                            GapTolerance tolerance) {
  // The braces pick the overload of std::minmax that returns values, so the pair doesn't refer to
  // temporaries.
  const auto [narrower, wider] = std::minmax({a.extent.Length(), b.extent.Length()});
  // The steps apply only to a strip narrower than five sizes, yet wider than the pair's size
  // tolerance. At size 10, a strip of 12 that passes this check gets 12.5 beside a block of 250
  // and 10 beside one of 70. Beside one of 30 it gets 7.5, provided that gap and blocks together
  // take up less than half of `reach`.
  if (tolerance == GapTolerance::kWide && 5 * size > narrower &&
      narrower > GetBlockPairSizeTolerance(a, b, 4.5f) && 5 * size > ShorterCover(a, b)) {
    if (wider > 20 * narrower) return 1.25f * size;
    if (wider > 5 * narrower) return size;
    if (wider > 2 * narrower && 0.5f * reach > gap.Length() + narrower + wider) return 0.75f * size;
  }
  return GetBlockPairGapTolerance(context, a, b, tolerance, size);
}

// A short column, such as a heading, beside a long one.
float GetOverlapRatioGapLimit(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                              float size, GapTolerance tolerance) {
  const CJXQDFLR_FloatRange both = a.cross_extent.United(b.cross_extent);
  if (tolerance == GapTolerance::kWide && both.HasLength()) {
    // The share is the part of the common height that the shorter block covers. At size 10, an
    // aligned line of 10 gets 20 within a height of 100, 15 within 50 and 9.5 within 25. A line
    // that isn't aligned drops to the lower steps for blocks under five sizes: 10, 7.5 or 5.
    const float shorter = ShorterCover(a, b);
    const float share = shorter / both.Length();
    if (shorter < 1.2f * size && AreBlocksLineAligned(a, b, 0.75f, {.check_sizes = true})) {
      if (share < 0.125f) return 2 * size;
      if (share < 0.25f) return 1.5f * size;
      if (share < 0.5f) return 0.95f * size;
    } else if (shorter < 5 * size) {
      if (share < 0.1f) return size;
      if (share < 0.2f) return 0.75f * size;
      if (share < 0.4f) return 0.5f * size;
    }
  }
  return GetBlockPairGapTolerance(context, a, b, tolerance, size);
}

// Holds the gap by reference, so it is made within the call to LimitBetween and not kept.
// `fallback` stands in for the font size where the blocks have none.
struct PairLimit {
  const CJXQDFLR_FloatRange& gap;
  float reach, size;
  GapTolerance tolerance;
  bool by_line_height;
  float fallback;
};

float LimitBetween(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                   const PairLimit& limit) {
  const float size = limit.size;
  // A narrow strip beside a wide block skips both the strict check and the limit by overlap; the
  // width ratio always counts.
  const bool differ = IsBlockPairWidthMismatch(a, b, limit.fallback);
  if (!differ && IsStrictBlockPairGap(context, a, b, size)) {
    return GetBlockPairGapTolerance(context, a, b, limit.tolerance, size);
  }
  float greatest = limit.by_line_height ? GetLineHeightGapLimit(context, a, b, size, limit.tolerance) : 0;
  greatest =
      std::max(greatest, GetWidthRatioGapLimit(context, limit.gap, a, b, size, limit.reach, limit.tolerance));
  if (!differ) greatest = std::max(greatest, GetOverlapRatioGapLimit(context, a, b, size, limit.tolerance));
  return greatest;
}

// ---- Why a pair of blocks needs no more than the plain tolerance

bool HasShortPieces(const ColumnBlock& block) {
  return IsBelowOneAndQuarterOf(block.font_size, block.text_profile.ExtremeLength(Extreme::kLargest));
}

// Lines that do not correspond: two texts of their own.
bool HaveLinesOfTheirOwn(const ColumnBlock& a, const ColumnBlock& b, float size) {
  // Lines that match, or blocks without short pieces on either side, rule this out at once.
  if (AreBlocksLineAligned(a, b, 0.75f, {.allow_unmatched = true, .profile = Profile::kText}) ||
      !(HasShortPieces(a) || HasShortPieces(b))) {
    return false;
  }
  const auto has_gap_of_its_own = [&](const ColumnBlock& one, const ColumnBlock& other) {
    return RangeListAnyWideGapUnfit(one.text_profile, other.text_profile, 0.1f * size, BeyondEnds::kIsNoGap);
  };
  // One wide gap that doesn't fit the other block is enough, whichever of the two has it.
  if (!IsWithoutText(a) && !IsWithoutText(b) && (has_gap_of_its_own(a, b) || has_gap_of_its_own(b, a))) {
    return true;
  }
  const bool have_only_text = a.graphic_profile.IsEmpty() && b.graphic_profile.IsEmpty() &&
                              a.line_profile.IsEmpty() && b.line_profile.IsEmpty();
  // Without such a gap, blocks of nothing but text still count if even their smallest text range
  // is taller than half a size.
  return have_only_text && std::min(a.text_profile.ExtremeLength(Extreme::kSmallest),
                                    b.text_profile.ExtremeLength(Extreme::kSmallest)) > 0.5f * size;
}

bool IsRuleBesideText(const ColumnContext& context, const ColumnBlock& rule, const ColumnBlock& text) {
  return IsThinSingleBlock(context, rule) && !IsWithoutText(text) && text.profile.Count() == 1;
}

// The lines of the second column begin where it does.
bool HasStraightStart(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b, float size) {
  const float margin = 0.2f * GetContextMinUnit(context);
  const CJXQDFLR_FloatRange rows = a.cross_extent.United(b.cross_extent);
  const bool fill_column =
      IsInColumnSection(context) && rows.Inflated(margin, margin).Contains(context.box.Vertical());
  // The second column has to be more than twice as wide as the first, unless the two fill the
  // height of a column section.
  if (!(b.extent.Length() > 2 * a.extent.Length()) && !fill_column) return false;
  const MatchCount aligned =
      LineEdgeAlignRatio(context, b.extent, b.cross_extent, Align::Starts, 0.2f * size);
  // The fewer lines there are, the more of them have to agree: 4 of 7 pass and so do 2 of 2, but 3
  // of 5 do not.
  return (aligned.Share() > 0.5f && aligned.matched > 3) || (aligned.Share() > 0.85f && aligned.matched > 1);
}

// The order of writing tells that no line, or the only one, reads on across the gap.
bool IsSettledByWriting(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b) {
  if (IsWithoutText(a) || IsWithoutText(b)) return false;
  // Only the rows of the shorter block are asked, as the taller one has lines there without a
  // partner.
  const ColumnBlock& shorter = IsSecondBlockTaller(a, b) ? a : b;
  const MatchCount joined = FlowJoinedPairRatio(context, FloatRangeGapBetween(a.extent, b.extent),
                                                shorter.cross_extent, /*or_mixed=*/true);
  // Either no pair is joined, or there is just one pair and it is joined. One joined pair out of
  // four settles nothing, and then only a figure band around the rows can.
  if (joined.Share() < kEpsilon || (joined.matched == 1 && joined.Share() + kEpsilon >= 1)) return true;
  const ColumnBlock* band = FindSingleBlockOverlapping(context, shorter.cross_extent, Axis::Y);
  return band && IsFigureBand(context, *band);
}

}  // namespace

// ---- By a font size

float GetScaledGapTolerance(float size, GapTolerance tolerance) {
  // Size 10 gives 1 for kNarrow and 4.5 otherwise; size 20 gives 2 and 8.
  return (tolerance == GapTolerance::kNarrow ? 0.1f : WordGap(size)) * size;
}

float GetSizeScaledGapLimit(float size) {
  // The floors keep the limit from falling where the factor drops. Sizes 10, 12, 24, 40 and 80
  // give 12, 12.6, 18, 36 and 45; above 90 it grows again by half the size.
  if (size - kSmallSize < kEpsilon) return 1.2f * size;
  if (size - kPosterSize < kEpsilon) return std::max(0.75f * size, 12.6f);
  return std::max(0.5f * size, size - kHugeSize < kEpsilon ? 36.0f : 45.0f);
}

float GetGapLimitByType(float size, ShortText how) {
  // For kLoose, kUsual and the rest, size 10 gives 80, 60 and 50, and size 12 gives 72, 60 and 60.
  const bool is_small = size <= kSmallSize;
  if (how == ShortText::kLoose) return (is_small ? 8 : 6) * size;
  return (how == ShortText::kUsual && is_small ? 6 : 5) * size;
}

float GetCappedSizeTolerance(float size, float fallback) {
  if (size < kEpsilon) return fallback;
  // The caps let the ranges meet without a jump: 5.4 is 0.3 * 18 and 7.2 is 0.2 * 36. Sizes 10,
  // 18, 30 and 40 give 4, 5.4, 7.2 and 8.
  if (size > kPosterSize) return 0.2f * size;
  return size > kTitleSize ? std::min(0.3f * size, 7.2f) : std::min(0.4f * size, 5.4f);
}

// ---- By the region

float GetWideGapThreshold(const ColumnContext& context) {
  const float unit = GetContextMinUnit(context);
  // Twice the line gap, held between two and four units: with a unit of 10, line gaps of 5, 15 and
  // 30 give 20, 30 and 40.
  return std::min(4 * unit, std::max(2 * context.line_gap, 2 * unit));
}

float GetLargeGapThreshold(const ColumnContext& context) {
  // Has no upper bound, so it follows the line gap: with a unit of 10, line gaps of 5 and 10 give
  // 8.5 and 14.
  return std::max(0.85f * GetContextMinUnit(context), 1.4f * context.line_gap);
}

// ---- By what a block covers

float GetBlockOwnGapLimit(const ColumnBlock& block) {
  // The narrower the block, the wider the gap it asks for: at size 10, widths of 60, 30 and 15
  // give 4.5, 7.5 and 12.
  const float size = block.font_size, width = block.extent.Length();
  if (width > 5 * size) return WordGap(size) * size;
  return width > 2 * size ? 0.75f * size : GetSizeScaledGapLimit(size);
}

float GetProfileGapLimit(const ColumnContext& context, const CJXQDFLR_RangeList& profile, Axis axis) {
  const float unit = GetContextMinUnit(context);
  return LimitAround(profile, unit, LeastGap(unit, axis));
}

float GetProfileGapLimitForSize(const CJXQDFLR_RangeList& profile, float size, bool of_line) {
  return LimitAround(profile, size, of_line ? 0.1f : WordGap(size));
}

float GetBlockPairProfileGapLimit(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b) {
  const float unit = GetContextMinUnit(context);
  const float least = LeastGap(unit, a.axis) * unit;
  // Starts from the greater of the two limits and comes down to the smallest gap at which both
  // profiles align. Gaps below `least` are passed over, so they can't pull it down: with a least
  // of 1 and limits of 4 and 6, shared gaps of 0.5, 3 and 5 give 3.
  float limit = std::max(GetBlockProfileGapLimit(context, a), GetBlockProfileGapLimit(context, b));
  const CJXQDFLR_RangeList both = UniteRangeLists(a.profile, b.profile);
  for (const RangeGap& gap : Gaps(both)) {
    if (gap.Width() >= least && gap.Width() < limit &&
        RangeListsAlignAt(a.profile, b.profile, gap.range, 0.2f * unit)) {
      limit = gap.Width();
    }
  }
  return limit;
}

// ---- Between two neighbouring blocks

float GetBlockPairGapTolerance(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                               GapTolerance tolerance, float fallback) {
  const float size = GetCommonFontSize(a, b, fallback);
  if (tolerance == GapTolerance::kNarrow) return 0.1f * size;

  // Far less than a word gap: size 10 gives 2 against 4.5, and size 20 gives 3 against 8. Tables
  // and rows of words get half of it.
  const float between_columns = size > kTextSize ? std::max(0.15f * size, 2.4f) : 0.2f * size;
  if (IsContextInTableBlock(context)) return 0.5f * between_columns;
  if (ShorterCover(a, b) > 5 * size) {
    // Has to come before the check for long columns, which would give such rows the full
    // tolerance.
    if (AreRowsOfWords(context, a, b, size, tolerance)) return 0.5f * between_columns;
    if (AreLongColumns(context, a, b, size)) return between_columns;
  }
  // Text whose lines don't match can't read on across the gap, so the smaller tolerance will do.
  if ((!IsWithoutText(a) || !IsWithoutText(b)) && !AreBlocksLineAligned(a, b, 0.75f, {.check_sizes = true})) {
    return between_columns;
  }

  const float between_words = GetScaledGapTolerance(size, tolerance);
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(a.extent, b.extent);
  // A gap as wide as a word space meets the larger tolerance anyway, and blocks of one or two
  // lines, or without common rows, show too little to justify the smaller one.
  if (gap.Length() >= between_words || a.text_profile.Count() <= 2 || b.text_profile.Count() <= 2 ||
      !RangesOverlap(a.cross_extent, b.cross_extent, Touching::DoesNotCount)) {
    return between_words;
  }
  // Blocks whose ranges of indices don't meet were written one after the other; otherwise the gap
  // has to be clean in all rows of both.
  const bool stand_apart = !a.index_range.Intersects(b.index_range) ||
                           IsGapCleanAcrossLines(context, a.cross_extent.United(b.cross_extent), gap);
  return stand_apart ? between_columns : between_words;
}

float GetBlockPairGapLimit(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                           const CJXQDFLR_FloatRange& gap, float reach, GapTolerance tolerance,
                           float fallback) {
  return LimitBetween(
      context, a, b,
      {gap, reach, GetCommonFontSize(a, b, fallback), tolerance, /*by_line_height=*/true, fallback});
}

float GetAdjacentBlocksGapLimit(const ColumnContext& context, const ColumnBlock& whole,
                                const std::vector<ColumnBlock>& pieces, int gap, float reach,
                                GapTolerance tolerance, bool by_line_height, float fallback) {
  // The size comes from the whole block, not from the pair. The gaps of its profile and the pieces
  // have to run in step, and `gap` must not be the last piece.
  const float size = whole.font_size < kEpsilon ? fallback : whole.font_size;
  return LimitBetween(context, pieces[gap], pieces[gap + 1],
                      {whole.profile.GapAt(gap), reach, size, tolerance, by_line_height, fallback});
}

// ---- What the limits ask

bool IsStrictBlockPairGap(const ColumnContext& context, const ColumnBlock& a, const ColumnBlock& b,
                          float size) {
  // Applies to columns only; bands always go on to the greatest limit in LimitBetween.
  if (a.axis != Axis::X) return false;
  if (IsContextInTableBlock(context)) return true;
  const CJXQDFLR_FloatRange rows = a.cross_extent.United(b.cross_extent);
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, rows);
  if ((line && IsOutlineHeaderLine(*line)) || HaveLinesOfTheirOwn(a, b, size)) return true;

  // Two blocks that are both narrower than 1.2 units skip the check for a band of one line.
  if (std::max(a.extent.Length(), b.extent.Length()) >= 1.2f * GetContextMinUnit(context)) {
    const ColumnStrips& columns = GapContextStrips(context, Axis::X);
    if (IsSeparableOneLineBand(context, columns.ranges, columns.items, size)) return true;
  }
  // One reason is enough. The rule is looked for on either side, but the straight start only in
  // `b`, so the order of the blocks matters.
  return IsBlockBandCovered(context, a) || IsBlockBandCovered(context, b) ||
         IsRuleBesideText(context, a, b) || IsRuleBesideText(context, b, a) ||
         HasStraightStart(context, a, b, size) || IsSettledByWriting(context, a, b) ||
         IsInHeaderKeyRange(context, rows, FloatRangeGapBetween(a.extent, b.extent));
}

bool IsBlockPairWidthMismatch(const ColumnBlock& a, const ColumnBlock& b, float fallback) {
  const float narrow = GetBlockPairSizeTolerance(a, b, 4.5f);
  const bool a_is_narrow = a.extent.Length() < narrow;
  // Equal answers mean that both blocks are narrow or neither is, so there is no strip to speak
  // of.
  if (a_is_narrow == (b.extent.Length() < narrow)) return false;
  const ColumnBlock &strip = a_is_narrow ? a : b, &other = a_is_narrow ? b : a;
  // The strip has to cover at least 2.5 sizes, 25 at size 10, and reach over half of the other's
  // height, so a lone number or bullet is no mismatch.
  return strip.covered_length >= 2.5f * GetCommonFontSize(a, b, fallback) &&
         strip.cross_extent.Length() >= 0.5f * other.cross_extent.Length();
}

bool IsThinSingleBlock(const ColumnContext& context, const ColumnBlock& block) {
  const float half = 0.5f * GetContextMinUnit(context);
  // No more than half a unit thick and at least as much wide, with neither text nor graphics, so
  // what it covers comes from rules.
  return block.text_profile.IsEmpty() && block.graphic_profile.IsEmpty() && block.covered_length <= half &&
         block.extent.Length() >= half;
}

bool IsBlockBandCovered(const ColumnContext& context, const ColumnBlock& block) {
  // Without any ground the block isn't covered; with a ground and no text, nothing is left to
  // check.
  if (block.graphic_profile.IsEmpty() && block.line_profile.IsEmpty()) return false;
  if (block.text_profile.IsEmpty()) return true;

  const float half = 0.5f * block.font_size;
  const CJXQDFLR_RangeList ground = UniteRangeLists(block.graphic_profile, block.line_profile);
  if (!RangeListCoversAll(ground, block.text_profile, half)) return false;
  const CJXQDFLR_Rect box =
      BoxOf(context, block.graphic_elements).United(BoxOf(context, block.line_elements));
  // Up to a tenth of the block may stick out at each end; the ratio only matters for type below 2 units.
  return FloatRangesOverlapByRatio(Along(box, block.axis).Inflated(half, half), block.extent, half);
}

bool TestSpanAgainstProfile(const CJXQDFLR_RangeList& profile, const CJXQDFLR_FloatRange& gap, GapSides sides,
                            float factor, bool fallback) {
  constexpr float kClearlyWider = 3.5f;  // in units of the page
  if (!gap.HasLength()) return false;
  // If the gap isn't found in the profile, both neighbours are empty and `fallback` answers for
  // them.
  const RangeNeighbours beside = RangeListGapNeighbours(profile, gap).value_or(RangeNeighbours{});
  const auto passes = [&](const CJXQDFLR_FloatRange& other) {
    if (other.IsEmpty()) return fallback;
    // The fixed margin decides for small neighbours and the factor for large ones: with a factor
    // of 1.5, a neighbour of 4 asks for more than 7.5 and one of 10 for more than 15.
    return gap.Length() > std::max(factor * other.Length(), other.Length() + kClearlyWider);
  };
  switch (sides) {
    case GapSides::kBefore:
      return passes(beside.before);
    case GapSides::kAfter:
      return passes(beside.after);
    case GapSides::kBoth:
      return passes(beside.before) && passes(beside.after);
    case GapSides::kEither:
      return passes(beside.before) || passes(beside.after);
  }
  return false;
}

bool TestSpanAgainstBlockProfile(const ColumnContext& context, Axis axis, const CJXQDFLR_FloatRange& gap,
                                 GapSides sides, float factor, bool fallback) {
  if (!gap.HasLength()) return false;
  // A copy, since the short ranges are removed from it and the context's own ranges have to stay
  // whole. Without that step a speck would count as a neighbour. With units of 10 and 20, ranges
  // under 2 and 2.5 go.
  CJXQDFLR_RangeList profile = GapContextRangesForAxis(context, axis);
  profile.RemoveShorterThan(std::min(0.2f * GetContextMinUnit(context), 2.5f));
  return TestSpanAgainstProfile(profile, gap, sides, factor, fallback);
}

// ---- Elements by their class

bool IsLinePathElement(const CJXQDFLR_ContentElement& element, float unit) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  // Elements that aren't paths give null here and fail. Near-white paths fail too, whatever their
  // shape.
  return path &&
         (PathElementIsFilledFrame(*path) || !PathElementRulingPieces(*path, unit).empty() ||
          !PathElementGridPieces(*path, unit).empty()) &&
         !IsNearWhitePathElement(element);
}

// The list goes block by block, and within a block text comes first, then rules, then graphics, so
// it isn't sorted by index.
ElementList CollectBlockElements(const ColumnContext& context, std::span<const ColumnBlock> blocks,
                                 ElementSelection which) {
  const float unit = GetContextMinUnit(context);
  ElementList found;
  const auto add = [&](ElementSpan elements) { found.insert(found.end(), elements.begin(), elements.end()); };
  for (const ColumnBlock& block : blocks) {
    if (which.content) add(block.text_elements);
    if (which.rules) add(block.line_elements);
    if (which.rules && which.graphics) {
      add(block.graphic_elements);
    } else if (which.rules || which.graphics) {
      std::ranges::copy_if(block.graphic_elements, std::back_inserter(found),
                           [&](const CJXQDFLR_ContentElement* element) {
                             // Only one of the two flags is set here, so which.rules alone
                             // decides: true keeps the paths that are lines, false all the others.
                             return IsLinePathElement(*element, unit) == which.rules;
                           });
    }
  }
  return found;
}

ElementList CollectContextBlockElements(const ColumnContext& context, ElementSelection which) {
  return CollectBlockElements(context, GapContextVectorForAxis(context, Axis::X), which);
}

}  // namespace layout::ColumnSplit
