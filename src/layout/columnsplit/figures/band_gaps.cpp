// Which gaps between two bands lie inside a figure?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/band_checks.h"
#include "layout/columnsplit/figures/band_merging.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {
namespace {

bool Correspond(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float ratio,
                Unmatched unmatched = Unmatched::kAllowed) {
  return RangeListsCorrespond(a, b, Counts::kMayDiffer, ratio, unmatched);
}

// Icons in rows, with the text that belongs to them beside them.
bool IsGapInsideGraphicTextRows(const ColumnContext& context, const BandPair& pair) {
  // The first band is taken for the icons until the place that was found for them turns out to
  // overlap the other one; then the two are swapped.
  const FigureBand *icons = &pair.before, *text = &pair.after;
  if (pair.axis() == Axis::Y || (icons->graphics.across.IsEmpty() && text->graphics.across.IsEmpty()) ||
      (!icons->text.Span().IsValid() && !text->text.Span().IsValid())) {
    return false;
  }
  const float unit = GetContextMinUnit(context), tolerance = 0.2f * unit;
  const CJXQDFLR_FloatRange rows = icons->graphics.across.Extent().United(text->graphics.across.Extent());
  const CJXQDFLR_FloatRange place = IconOrLinkGapAcross(context, rows, pair.gap, pair.Extent());
  if (!place.IsValid()) return false;
  if (RangesOverlap(place, text->extent)) std::swap(icons, text);

  const CJXQDFLR_RangeList drawn = icons->DrawnAcross(), &lines = text->text.across;
  // Text in the icons' band must lie within the drawing across, or else it is a column of text
  // that happens to have icons.
  if (drawn.IsEmpty() || !RangeListCoversAll(drawn, icons->text.across, tolerance)) return false;
  if (!Correspond(drawn, lines, 0.55f) && !AreRowsBaselineAlignedAcrossGap(context, rows, pair.Extent())) {
    // An icon may be in pieces.
    if (lines.ExtremeLength(Extreme::kLargest) >= 1.25f * unit) return false;
    // Looks for the first gap between drawn pieces that lies level with a line of text. Such a gap
    // cuts through an icon rather than between two rows.
    int near = 0;
    while (near < drawn.GapCount() && !RangeNearList(drawn.GapAt(near), lines, tolerance)) ++near;
    if (near == drawn.GapCount()) return false;
    // How much gaps may differ and still count as alike. With a unit of 10, a smallest line of 8
    // gives 4, one of 4 gives the least value of 2.5, and one of 12 is capped at 4.5.
    const float alike =
        std::min(std::max(0.25f * unit, 0.5f * lines.ExtremeLength(Extreme::kSmallest)), 0.45f * unit);
    // Closes all gaps similar to the one found, so that the pieces of each icon become one range,
    // while the wider gaps between rows stay open.
    std::vector<int> gaps = RangeListGapsInSameCluster(drawn, alike, near);
    if (gaps.empty()) return false;
    CJXQDFLR_RangeList whole = drawn;
    RangeListMergeAtGaps(whole, std::move(gaps));
    // After joining, no icon may be 3 units or larger, and the icons must now match the lines of
    // text.
    if (whole.ExtremeLength(Extreme::kLargest) >= 3 * unit || !Correspond(whole, lines, 0.55f)) return false;
  }
  // The allowed distance follows the icons' width. With a unit of 10, icons 10 wide allow 25,
  // icons 30 wide allow 30, and from 45 on the limit stays at 45.
  if (pair.gap.Length() > std::min(4.5f * unit, std::max(icons->extent.Length(), 2.5f * unit))) return false;
  // If the text's own band has drawing under all of its text and the icons reach across all its
  // lines, this is not text beside icons, and the gap is refused.
  return !RangeListCoversAll(text->DrawnOwn(), text->text.own, tolerance) ||
         !RangeListCoversAll(drawn, lines, tolerance);
}

float LongestGraphic(const ColumnContext& context, const FigureBand& band) {
  // Measures each element by itself. Small pieces that form a long row together still count as
  // small.
  float longest = 0;
  for (const CJXQDFLR_ContentElement* element : band.graphics.elements) {
    longest = std::max(longest, Along(BoxOf(context, *element), band.axis).Length());
  }
  return longest;
}

bool IsGapBetweenSmallItems(const ColumnContext& context, const BandPair& pair) {
  const float limit = 1.2f * GetContextMinUnit(context);
  const FigureBand &a = pair.before, &b = pair.after;
  // The gap may be no longer than the longer of the two items. With a unit of 10, items of 6 and 9
  // allow 9; the limit of 12 applies to longer ones.
  return a.AllAcross().Extent().Length() <= limit && b.AllAcross().Extent().Length() <= limit &&
         pair.gap.Length() <= std::min(limit, std::max(a.extent.Length(), b.extent.Length())) &&
         a.graphics.across.IsEmpty() == b.graphics.across.IsEmpty() &&
         a.text.across.IsEmpty() == b.text.across.IsEmpty() && LongestGraphic(context, a) <= limit &&
         LongestGraphic(context, b) <= limit;
}

// Large type above a thinner strip that is as wide: they are two things, however close they stand.
bool IsStripBelowLargeType(const ColumnContext& context, const ColumnBlock& above, const ColumnBlock& below,
                           float gap) {
  constexpr float kLargeType = 25;  // points
  const float unit = GetContextMinUnit(context), narrow = GetClampedTenth(unit);
  // Applies to units above 25 points, with nothing but text above and no text below.
  if (unit <= kLargeType || !below.text_profile.IsEmpty() || !above.graphic_profile.IsEmpty() ||
      !above.line_profile.IsEmpty()) {
    return false;
  }
  // If the two could be joined by their index ranges, it takes a wider gap to tell them apart:
  // with `narrow` at 4, more than 3 instead of more than 2.
  const float limit = AreRangesJoinableByGap(context, above.index_range, below.index_range)
                          ? std::max(1.5f, 0.75f * narrow)
                          : std::max(1.1f, 0.5f * narrow);
  const CJXQDFLR_FloatRange &wide = above.cross_extent, &own = below.cross_extent;
  if (gap <= limit || !wide.IsValid() || !own.IsValid()) return false;
  // The strip may stick out from the type a little: by 2.5 points, or by 2% of its length if that
  // is more, so 4 points for a strip of 200.
  if (!wide.Contains(own)) {
    const CJXQDFLR_FloatRange common = wide.Intersection(own);
    const float tolerance = std::max(0.02f * own.Length(), 2.5f);
    if (!common.IsValid() || std::fabs(common.lo - own.lo) > tolerance ||
        std::fabs(common.hi - own.hi) > tolerance) {
      return false;
    }
  }
  // With a unit of 30, the strip must be more than 9 and less than 15 thick, and the type above
  // less than 37.5, which leaves room for about one line.
  return own.Length() > 0.85f * wide.Length() && below.extent.Length() > std::max(0.3f * unit, 7.5f) &&
         below.extent.Length() < std::max(0.5f * unit, 12.5f) && above.extent.Length() < 1.25f * unit;
}

bool IsNarrowFigureGap(const ColumnContext& context, const BandPair& pair, bool is_irregular) {
  const FigureBand &a = pair.before, &b = pair.after;
  const float unit = GetContextMinUnit(context), narrow = GetClampedTenth(unit), gap = pair.gap.Length();
  // For irregular bands the lower limit equals the upper one, so the refusals in the next block
  // apply to regular bands alone.
  const float least = is_irregular ? narrow : 0.1f;
  const float in_a = a.graphics.across.TotalLength(), in_b = b.graphics.across.TotalLength();
  const auto [less, more] = std::minmax({in_a, in_b});
  if (least < gap && gap < narrow) {
    if (!is_irregular && more > 1.5f * unit) {
      // Refuses graphics of very different depth: 40 beside 90 fails, as 40 is less than half of
      // 90. Graphics that together fill the whole region along the axis are refused as well.
      if (less < 0.5f * more) return false;
      const CJXQDFLR_FloatRange graphics = a.graphics.Span().United(b.graphics.Span());
      if (graphics.Inflated(0.2f * unit, 0.2f * unit).Contains(Along(context.box, pair.axis()))) return false;
    }
    const auto [shorter, longer] = std::minmax({a.extent.Length(), b.extent.Length()});
    // Two large graphics of nearly the same size on both axes are taken for two pictures, however
    // close they stand.
    if (shorter > unit && in_a > 5 * unit && shorter > 0.9f * longer && less > 0.9f * more) return false;
  }
  if (gap < narrow) {
    // The names are as seen from the gap: the block before the second band ends at the gap, and
    // the block after the first band begins there.
    const ColumnBlock* before = FindAdjacentBlock(context, b.extent, pair.axis(), Neighbour::kBefore);
    const ColumnBlock* after = FindAdjacentBlock(context, a.extent, pair.axis(), Neighbour::kAfter);
    for (const ColumnBlock* block : {before, after}) {
      // A white block looks like part of the gap. If both together exceed `narrow`, the visible
      // distance is too wide.
      if (block && block->extent.Length() + gap > narrow && IsPureWhiteBlock(context, *block)) return false;
    }
    const bool is_full = context.edition() == Edition::Full;
    // The full edition skips this question along X; other editions ask it on both axes.
    if ((pair.axis() == Axis::Y || !is_full) && IsValueCoverFOGapRelation(context, pair.gap)) return false;
    if (is_full && pair.axis() == Axis::Y && before && after) {
      // If just one side has graphics and just one side lies on graphics, the two do not belong to
      // the same figure.
      if (before->graphic_profile.IsEmpty() != after->graphic_profile.IsEmpty() &&
          IsBlockUnderlaidByGraphics(context, *before) != IsBlockUnderlaidByGraphics(context, *after)) {
        return false;
      }
      if (IsStripBelowLargeType(context, *before, *after, gap)) return false;
    }
    return true;
  }
  // From here on the gap is at least `narrow`, and one equal to it is refused. The upper limit is
  // 3 for a unit of 10 and stays at 4 from a unit of about 13.3 on.
  if (gap <= narrow || gap >= std::min(0.3f * unit, 4.0f)) return false;
  // A gap this wide needs further evidence: graphics whose index ranges can be joined, unless a
  // band is grouped, or else similar extents across with mostly small graphics on one side.
  if (!a.is_grouped && !b.is_grouped &&
      AreRangesJoinableByGap(context, CollectElementIndexRanges(a.graphics.elements).Extent(),
                             CollectElementIndexRanges(b.graphics.elements).Extent())) {
    return true;
  }
  constexpr float kMostlySmall = 0.67f;
  return Correspond(a.AllAcross(), b.AllAcross(), 0.7f) &&
         (GraphicElementShare(a.graphics.elements, kDefaultFontSize, false) > kMostlySmall ||
          GraphicElementShare(b.graphics.elements, kDefaultFontSize, false) > kMostlySmall);
}

bool IsGapInsideContents(const ColumnContext& context, const BandPair& pair) {
  if (pair.axis() == Axis::Y) return false;
  CJXQDFLR_FloatRange entries;
  int count = 0;
  for (const ColumnTextLine& line : context.lines) {
    if (!IsContentsLine(context, line)) continue;
    ++count;
    // The union of all contents lines tells how far the entries reach. The gap must lie within it,
    // as the space between title and page number does.
    entries.Union(line.item_ranges.Extent());
  }
  // At least half of the region's lines must be contents lines: 5 of 10 will do, 4 will not. The
  // count is tested as well, since a region without lines would pass the comparison with 0.
  if (count == 0 || !entries.Contains(pair.gap) || 2 * count < std::ssize(context.lines)) return false;
  const CJXQDFLR_RangeList &a = pair.before.text.across, &b = pair.after.text.across;
  // The list with fewer ranges goes first, so the answer does not depend on which side of the gap
  // it stands.
  if (!(a.Count() <= b.Count() ? Correspond(a, b, 0.7f) : Correspond(b, a, 0.7f))) return false;
  return std::ranges::all_of(std::array{&pair.before, &pair.after}, [&](const FigureBand* band) {
    // Graphics in a band are accepted if annotations hold its text, or if they match its text row
    // by row with none left over.
    return band->graphics.own.IsEmpty() ||
           IsContentInsideAnnotations(context, *band, GetContextMinUnit(context)) ||
           (context.lines.size() >= 2 &&
            Correspond(band->graphics.across, band->text.across, 0.75f, Unmatched::kRefused));
  });
}

bool IsGapInsideTextLine(const ColumnContext& context, const BandPair& pair) {
  if (pair.axis() == Axis::Y) return false;
  const CJXQDFLR_FloatRange rows = pair.before.text.across.Extent().United(pair.after.text.across.Extent());
  return std::ranges::any_of(CollectLinesOverlappingSpan(context, rows), [&](const ColumnTextLine& line) {
    // One item of a line has to span the gap, so a gap between two items of the same line does not
    // count.
    return line.item_ranges.ContainsRange(pair.gap);
  });
}

bool IsGapBetweenTextlessItems(const ColumnContext& context, const BandPair& pair) {
  const FigureBand &a = pair.before, &b = pair.after;
  if (pair.axis() == Axis::Y || a.text.Span().IsValid() || b.text.Span().IsValid()) return false;
  const CJXQDFLR_Rect page = context.frame.Turn(GetContextPageRect(context));
  const float reach = page.IsInvalid() ? 0 : page.Width();
  // On an invalid page the reach is 0, and the default font size alone is passed on.
  const float unit = GetContextMinUnit(context, std::max(0.01f * reach, kDefaultFontSize));
  const auto size = [](const FigureBand& band) {
    return band.extent.Length() * band.DrawnAcross().ExtremeLength(Extreme::kLargest);
  };
  const float limit = 1.2f * unit;
  return pair.gap.Length() < std::max(limit * (1 - 2 * unit * std::max(size(a), size(b))), 0.5f * limit);
}

bool IsGapInsideIconRows(const ColumnContext& context, const BandPair& pair) {
  if (pair.axis() == Axis::Y || pair.gap.Length() > 2.5f * GetContextMinUnit(context)) return false;
  const CJXQDFLR_FloatRange rows = pair.before.AllAcross().Extent().United(pair.after.AllAcross().Extent());
  int met = 0, icons = 0;
  for (const ColumnBlock& block : CollectBlocksOverlapping(context, rows, Axis::Y)) {
    // Rows that do not reach across the gap on both sides say nothing about it, and so count
    // neither for nor against.
    if (!block.cross_extent.Contains(pair.gap)) continue;
    ++met;
    if (!IsFigureBand(context, block)) continue;
    const CJXQDFLR_RangeList drawn = UniteRangeLists(block.graphic_profile, block.line_profile);
    // A row counts once, either because its drawing overlaps both bands or because it has an icon
    // beside its text.
    icons += (RangeListAnyOverlaps(drawn, pair.before.extent, Touching::DoesNotCount) &&
              RangeListAnyOverlaps(drawn, pair.after.extent, Touching::DoesNotCount)) ||
             Recognize(context, block, LocalQuestion::kIconBesideText, pair.Extent());
  }
  // Two of three rows are just enough, as 2 is more than 1.98; one of two is not.
  return icons > 0 && icons > 0.66f * met;
}

bool IsGapInsideBarCode(const ColumnContext& context, const BandPair& pair) {
  const FigureBand &a = pair.before, &b = pair.after;
  // Measured between the bands' own extents, which must leave a real distance. With a unit of 10
  // it may be up to 5, and from a unit of 12 on up to 6.
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(a.extent, b.extent);
  if (pair.axis() == Axis::Y || !gap.HasLength() ||
      gap.Length() > std::min(0.5f * GetContextMinUnit(context), 6.0f) || !a.DrawnSpan().IsValid() ||
      !b.DrawnSpan().IsValid()) {
    return false;
  }
  // Rows that either side reaches are asked, since the bars on one side may be shorter than on the
  // other.
  const CJXQDFLR_FloatRange rows = a.DrawnAcross().Extent().United(b.DrawnAcross().Extent());
  return std::ranges::any_of(CollectBlocksOverlapping(context, rows, Axis::Y), [&](const ColumnBlock& block) {
    return Recognize(context, block, LocalQuestion::kBarCode, gap);
  });
}

bool IsGapOnCommonHighlight(const ColumnContext& context, const BandPair& pair) {
  if (pair.axis() == Axis::X) return false;
  const float unit = GetContextMinUnit(context), narrow = GetClampedTenth(unit);
  const ColumnTextLine* above = FindLineAtPosition(context, pair.gap, Neighbour::kBefore);
  const ColumnTextLine* below = FindLineAtPosition(context, pair.gap, Neighbour::kAfter);
  if (context.edition() == Edition::Lite) {
    // The lite edition needs a line of text on both sides, and the two must be joined in the flow.
    if (pair.gap.Length() > narrow || !above || !below ||
        !AreRangesJoinedInFlow(context, above->index_range, below->index_range)) {
      return false;
    }
  } else {
    const CJXQDFLR_RangeList& lines = context.text_extents.y;
    const int line_gap = IndexOfGapHolding(lines, pair.gap);
    // The gap must lie within a gap between lines of text and be clearly smaller than it. With a
    // unit of 10 and 8 between the lines, 45% gives 3.6, and the cap of 0.35 units lowers that to
    // 3.5.
    if (line_gap < 0 || pair.gap.Length() > std::min(std::max(narrow, 0.45f * lines.GapAt(line_gap).Length()),
                                                     0.35f * unit)) {
      return false;
    }
    // Lines that are not joined in the flow are not refused outright; one of the three relations
    // must also speak for a break.
    if ((!above || !below || !AreRangesJoinedInFlow(context, above->index_range, below->index_range)) &&
        (IsLargeGapRelation(context, pair.gap) || IsFontSizeDiffRelation(context, pair.gap) ||
         IsSimilarFontRelation(context, pair.gap))) {
      return false;
    }
  }
  const auto color = [&](const ColumnBlock* block) {
    return block ? GetHighlightColorInSpan(context, *block, block->graphic_profile.Extent()) : std::nullopt;
  };
  // Again the blocks on either side of the gap: the one before the second band, then the one after
  // the first.
  const auto first = color(FindAdjacentBlock(context, pair.after.extent, Axis::Y, Neighbour::kBefore));
  const auto second = color(FindAdjacentBlock(context, pair.before.extent, Axis::Y, Neighbour::kAfter));
  constexpr float kAlike = 30;
  // A side without a block or without a highlight color makes the answer no, so two plain blocks
  // never count as a common highlight.
  return first && second && ColorDistance(*first, *second) <= kAlike;
}

bool IsGapBesideMusicChords(const ColumnContext& context, const BandPair& pair) {
  if (pair.gap.Length() > GetLargeGapThreshold(context)) return false;
  const std::span<const ColumnBlock> before =
      CollectBlocksOverlapping(context, pair.before.extent, pair.axis());
  const std::span<const ColumnBlock> after =
      CollectBlocksOverlapping(context, pair.after.extent, pair.axis());
  if (before.empty() || after.empty()) return false;
  // The two blocks next to the gap: the last of the first band and the first of the second.
  const ColumnBlock *music = &before.back(), *other = &after.front();
  // Exactly one of them must be chords. After the swap below, `music` is that one, whichever side
  // it stands on.
  if (IsMusicChordsOnlyBlock(context, *music) == IsMusicChordsOnlyBlock(context, *other)) return false;
  if (!IsMusicChordsOnlyBlock(context, *music)) std::swap(music, other);
  const CJXQDFLR_Rect others = context.frame.Turn(UniteElementBoxes(other->elements, BoxKind::kGlyphs));
  const CJXQDFLR_FloatRange around = RangeListSpanOverlapping(GetLargeGapRanges(context), music->extent);
  // The other block's glyph boxes must reach across the whole gap. The chords must fill at least
  // 75% of the stretch between large gaps around them, and that stretch must hold both bands.
  return Along(others, music->axis).Contains(pair.gap) && around.HasLength() &&
         music->extent.Length() >= 0.75f * around.Length() && around.Contains(pair.Extent());
}

bool IsGapInsideFramedGraphics(const ColumnContext& context, const BandPair& pair) {
  const float unit = GetContextMinUnit(context), tenth = GetClampedTenth(unit);
  const FigureBand &a = pair.before, &b = pair.after;
  for (const FigureBand* band : {&a, &b}) {
    const CJXQDFLR_FloatRange graphics = band->graphics.Span();
    // Both sides need graphics, and the gap may not exceed the length of either, nor 1.2 units.
    if (!graphics.HasLength() || pair.gap.Length() > std::min(graphics.Length(), 1.2f * unit)) return false;
    // Text is optional, but if there is any, the drawing must hold it along the axis as well as
    // across.
    if (band->text.Span().IsValid() &&
        (!band->DrawnSpan().Inflated(tenth, tenth).Contains(band->text.Span()) ||
         !RangeListCoversAll(band->DrawnAcross(), band->text.across, 0.2f * unit))) {
      return false;
    }
  }
  // The larger side is the one whose graphics cover more across; if they are equal, it is the
  // first. The smaller one must lie level with it, or else the two are merely near each other.
  const bool b_is_larger = b.graphics.across.TotalLength() > a.graphics.across.TotalLength();
  const FigureBand &large = b_is_larger ? b : a, &small = b_is_larger ? a : b;
  return RangeListCoversAll(large.graphics.across, small.graphics.across, tenth) &&
         !IsValueCoverFOGapRelation(context, pair.gap);
}

bool IsGapInsideRuledFigure(const ColumnContext& context, const BandPair& pair) {
  FigureBand &a = pair.before, &b = pair.after;
  // The cheap range tests come first. At least one band needs rules, the two must overlap across,
  // and one of them must pass as a rule drawing by itself.
  return pair.gap.Length() <= 0.3f * GetContextMinUnit(context) &&
         !(a.rules.across.IsEmpty() && b.rules.across.IsEmpty()) &&
         a.AllAcross().Extent().Intersects(b.AllAcross().Extent()) &&
         (IsFigureBandRuleDrawing(context, a) || IsFigureBandRuleDrawing(context, b));
}

}  // namespace

bool HasIrregularFigureGap(const ColumnContext& context, const FigureBands& bands) {
  const float wide = GetWideGapThreshold(context);
  for (int i = 0; i < bands.GapCount(); ++i) {
    const float gap = bands.ranges.GapAt(i).Length();
    for (const FigureBand* band : {&bands.items[i], &bands.items[i + 1]}) {
      // One bad side is enough. A gap of 8 between bands of 30 and 6 is irregular, since it is
      // longer than the second band. With fewer than two bands there is no gap, and the answer is
      // no.
      if (!band->graphics.Span().HasLength() || gap > wide || gap > band->extent.Length()) return true;
    }
  }
  return false;
}

bool IsGapInsideFigure(const ColumnContext& context, const BandPair& pair, bool is_irregular) {
  // One yes is enough. A refusal inside one test, such as those in IsNarrowFigureGap, ends that
  // test alone, and the ones after it may still accept the gap. The last two are asked only for
  // irregular bands.
  return IsGapInsideGraphicTextRows(context, pair) || IsGapBetweenSmallItems(context, pair) ||
         IsNarrowFigureGap(context, pair, is_irregular) || IsGapInsideContents(context, pair) ||
         IsGapInsideTextLine(context, pair) || IsGapBetweenTextlessItems(context, pair) ||
         IsGapInsideIconRows(context, pair) || IsGapInsideBarCode(context, pair) ||
         IsGapOnCommonHighlight(context, pair) || IsGapBesideMusicChords(context, pair) ||
         (is_irregular &&
          (IsGapInsideFramedGraphics(context, pair) || IsGapInsideRuledFigure(context, pair)));
}

}  // namespace layout::ColumnSplit
