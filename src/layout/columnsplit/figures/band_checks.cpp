/*
 * Decides which candidate bands of a region hold a figure, and drops the others. KeepFigures first
 * collects the wide gaps between text columns if the bands lie along the X axis, then puts each
 * band through IsFigureBandKept. Grouped bands, drawings with rules and large figures between
 * plain text are kept at once; another band needs enough graphics that hold its text or are closed
 * in by gaps, and must pass several tests that speak against a figure. Nearly all limits are
 * multiples of the context's smallest unit, so they grow with the type.
 */
#include "layout/columnsplit/figures/band_checks.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/covers/figure_record.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/filters/chains.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/layers/thumbnail_color.h"

namespace layout::ColumnSplit {
namespace {

float WidestGap(const CJXQDFLR_RangeList& list) { return list.ExtremeGap(Extreme::kLargest); }
float Longest(const CJXQDFLR_RangeList& list) { return list.ExtremeLength(Extreme::kLargest); }

// ---- Rules and graphics that are one drawing

// Whether what is drawn is longer in some places than in others.
bool HasIrregularInkOutline(const ColumnContext& context, const FigureBand& band) {
  const ElementList drawn = band.DrawnElements();
  // Renders what is drawn into one bitmap and compares how far the ink reaches in its lines.
  const CJXQDFLR_PixelGrid grid{UniteElementBoxes(drawn, BoxKind::kGlyphs), GetContextMinUnit(context)};
  TrimmedBitmap picture = RenderElementsToTrimmedBitmap(grid, drawn);
  if (!picture) return false;
  const KeyBitmap pixels(*picture.bitmap);
  // The picture is in page directions, while the band's axis belongs to the turned frame, so it is
  // translated before lines are picked.
  const Axis page_axis = band.axis == Axis::X ? context.frame.LineAxis() : Other(context.frame.LineAxis());
  int shortest = std::numeric_limits<int>::max(), longest = 0;
  for (const RowFacts& line : pixels.FactsOfLines(Other(page_axis))) {
    // An extent of a single pixel comes out as 0 and is passed over like a line without ink.
    const int length = line.rule.extent.IsNull() ? 0 : line.rule.extent.Length() - 1;
    if (length <= 0) continue;
    shortest = std::min(shortest, length);
    longest = std::max(longest, length);
  }
  // Two pixels of difference still count as even: 40 and 42 do, 40 and 43 do not. Without any ink
  // `longest` stays 0 and the answer is no.
  return longest > 0 && longest - shortest > 2;
}

bool IsRuleDrawing(const ColumnContext& context, const FigureBand& band) {
  const float unit = GetContextMinUnit(context);
  if (band.rules.across.IsEmpty() || Longest(band.rules.own) < 0.5f * unit) return false;
  // If the graphics cover the rules on both axes, no rule sticks out, and the band is left to the
  // other tests.
  if (RangeListCoversAll(band.graphics.own, band.rules.own, 0.2f * unit) &&
      RangeListCoversAll(band.graphics.across, band.rules.across, 0.2f * unit)) {
    return false;
  }
  const CJXQDFLR_RangeList drawn = band.DrawnOwn();
  // Along the band, one piece must be at least a unit long and all pieces together must fill 85%
  // of it.
  if (Longest(drawn) < unit || drawn.TotalLength() < 0.85f * band.extent.Length()) return false;

  const CJXQDFLR_RangeList all = band.AllAcross(), drawn_across = band.DrawnAcross();
  if (WidestGap(all) > 1.2f * unit) return false;
  // Across, one of two measures is enough. Of content 100 long without gaps, drawn pieces that add
  // up to 70 but reach from 0 to 90 still pass.
  if (drawn_across.TotalLength() < 0.75f * all.TotalLength() &&
      drawn_across.Extent().Length() < 0.85f * all.Extent().Length()) {
    return false;
  }
  const GapTolerance tolerance = band.axis == Axis::X ? GapTolerance::kNarrow : GapTolerance::kWide;
  // The picture is rendered only once the cheaper range tests have passed.
  return WidestGap(drawn_across) <= GetScaledGapTolerance(unit, tolerance) &&
         HasIrregularInkOutline(context, band);
}

// ---- A large figure between plain text

bool MeetsCoveringFigure(const ColumnContext& context, const FigureBand& band) {
  // The figures' boxes must overlap the band on both axes: its extent along, and its graphics
  // across. Edges that merely touch do not count.
  const CJXQDFLR_FloatRange across = band.graphics.across.Extent();
  return std::ranges::any_of(
      CollectFigureCoversByFlags(context, FigureKind::kCoversColumns, /*only_confirmed=*/true),
      [&](const FigureRecord* figure) {
        const CJXQDFLR_Rect box = BoxOf(context, figure->elements);
        return RangesOverlap(Along(box, band.axis), band.extent, Touching::DoesNotCount) &&
               RangesOverlap(Across(box, band.axis), across, Touching::DoesNotCount);
      });
}

// Large, and hardly any text beyond it.
bool Dominates(const CJXQDFLR_RangeList& drawn, const CJXQDFLR_RangeList& text, float unit) {
  // With a unit of 10, one drawn piece must be 50 long. If the pieces add up to 80 and text beyond
  // them adds 20, 80 of 100 is enough; text that lies over the drawing adds nothing to the union.
  return !drawn.IsEmpty() && Longest(drawn) >= 5 * unit &&
         drawn.TotalLength() >= 0.75f * UniteRangeLists(drawn, text).TotalLength();
}

bool ReadsOnBeside(const ColumnContext& context, const FigureBand& band, Neighbour side) {
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, band.extent);
  if (lines.empty()) return false;
  // Takes the outermost line that overlaps the band on that side and tries to join it to the next
  // line out. If they join, text runs on across the band's edge.
  const ColumnTextLine& line = side == Neighbour::kBefore ? lines.front() : lines.back();
  const ColumnTextLine* next = NeighbourLine(context, line, side);
  return next && CanJoinLinesAcrossGap(context, line, *next);
}

// Whether the bands on that side are text in a single column.
bool HasPlainTextBeside(const ColumnContext& context, const FigureBand& band, float width, Neighbour side) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const CJXQDFLR_IntRange met = IndicesOver(bands.ranges, band.extent);
  if (!met.HasLength()) return false;
  const int step = side == Neighbour::kBefore ? -1 : 1;
  std::vector<ColumnBlock> collected;
  CJXQDFLR_RangeList text;
  // Goes outwards from the band: down from the index before the first one met, or up from the one
  // after the last.
  for (int i = step < 0 ? met.begin - 1 : met.end; i >= 0 && i < bands.Count(); i += step) {
    const ColumnBlock& block = bands.items[i];
    // Stops at the first block with a long graphic or with text on less than 85% of what it
    // covers. What was collected up to there is still used.
    if (Longest(block.graphic_profile) > 1.2f * block.font_size ||
        block.text_profile.TotalLength() < 0.85f * block.covered_length) {
      break;
    }
    collected.push_back(block);
    text.AddAll(block.text_profile);
    // Two blocks are enough once their text spans most of the figure's width and fills more than
    // half of that span.
    if (collected.size() >= 2 && text.Extent().Length() > 0.85f * width && text.CoverageRatio() > 0.5f) break;
  }
  // The walk towards the start collected the blocks backwards; this puts them in page order again
  // before they are merged.
  if (step < 0) std::ranges::reverse(collected);
  // A gap that is left after merging would mean columns, so plain text must have none.
  return !collected.empty() && MergedBlocksGaps(context, collected).IsEmpty();
}

bool IsStandalone(const ColumnContext& context, const FigureBand& band) {
  if (band.axis == Axis::X) return false;
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_RangeList across = band.DrawnAcross();
  // The drawing has to dominate on both axes, or else a wide but flat banner next to much text
  // would pass.
  if (!Dominates(across, band.text.across, unit) || !Dominates(band.DrawnOwn(), band.text.own, unit) ||
      MeetsCoveringFigure(context, band)) {
    return false;
  }
  const ColumnStrips& sections = ColumnContextBuildGaps(context);
  const int place = sections.Find(band.extent);
  // The section that holds the band must be known, must not have been joined over a figure, and
  // must have no columns of its own.
  if (place < 0 || sections.items[place].joined_over_figure ||
      !BlockMergedRanges(context, sections.items[place]).IsEmpty()) {
    return false;
  }
  if (ReadsOnBeside(context, band, Neighbour::kBefore) || ReadsOnBeside(context, band, Neighbour::kAfter)) {
    return false;
  }
  const float width = across.Extent().Length();
  // Plain text on one side is enough, as a figure may stand first or last in the region.
  return HasPlainTextBeside(context, band, width, Neighbour::kBefore) ||
         HasPlainTextBeside(context, band, width, Neighbour::kAfter);
}

bool IsFigureBandStandalone(const ColumnContext& context, const FigureBand& band) {
  return AskOnce(context, band.answers, FigureBand::Question::kStandalone,
                 [&] { return IsStandalone(context, band); });
}

// ---- Is there enough of a figure, and does it hold its text?

CJXQDFLR_Rect Around(const ColumnContext& context, const FigureBand::Content& a,
                     const FigureBand::Content& b) {
  return BoxOf(context, a.elements).United(BoxOf(context, b.elements));
}

bool HasEnoughFigureContent(const ColumnContext& context, const FigureBand& band) {
  const float unit = GetContextMinUnit(context);
  float covered = band.graphics.across.TotalLength();
  // Small graphics may count their rules too, but in two cases only: along X if the drawing is one
  // piece across that meets the bands from first to last, along Y if the band meets a single block
  // that is a ruled table.
  if (covered + kEpsilon <= 1.2f * unit && !band.rules.across.IsEmpty()) {
    const CJXQDFLR_RangeList drawn = band.DrawnAcross();
    if (band.axis == Axis::X) {
      const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context, Axis::Y);
      if (drawn.Count() == 1 && RangeListSpanOverlapping(bands, drawn.Front()).Contains(bands.Extent())) {
        covered = drawn.TotalLength();
      }
    } else if (const ColumnBlock* block = FindSingleBlockOverlapping(context, band.extent, Axis::Y);
               block && IsRuledTableBlock(context, *block)) {
      covered = drawn.TotalLength();
    }
  }
  if (covered < 1.2f * unit + kEpsilon) return false;
  // Along X, graphics between 1.2 and 1.8 units may be an icon within a line. With a unit of 10
  // and 15 covered, a drawing whose rows span 20 is kept, while one of 16 is kept only if it is
  // not an inline figure.
  if (band.axis == Axis::Y || covered >= 1.8f * unit) return true;
  const CJXQDFLR_FloatRange rows = band.DrawnAcross().Extent();
  return rows.Length() >= 1.8f * unit || !IsInlineFigureAcross(context, rows, band.extent);
}

// Wide gaps in the text, or the ends of the region, close it on both sides.
bool IsFigureBandBoundedByGaps(const ColumnContext& context, const FigureBand& band,
                               const CJXQDFLR_RangeList& text_gaps) {
  if (band.axis == Axis::Y) return false;
  const CJXQDFLR_FloatRange content = band.text.Span().United(band.rules.Span());
  const CJXQDFLR_FloatRange graphics = band.graphics.Span(), &own = band.extent;
  // The graphics must meet the span of text and rules and yet reach out of it; if they lie wholly
  // within, no gap can set them apart.
  if (!content.HasLength() || !graphics.Intersects(content) || content.Contains(graphics)) return false;
  // An edge that is also the region's edge counts as closed. The values are compared exactly.
  bool low = own.lo == Along(context.box, band.axis).lo, high = own.hi == Along(context.box, band.axis).hi;
  for (const CJXQDFLR_FloatRange& gap : text_gaps) {
    // The gap must run across the band's edge. For a band from 100 to 200, a gap from 90 to 110
    // closes the low side, one from 110 to 120 does not.
    low = low || (gap.lo < own.lo && own.lo < gap.hi && gap.hi < own.hi);
    // On the high side the gap must also begin after the graphics do: with graphics from 120 on, a
    // gap from 190 to 210 closes it.
    high = high || (graphics.lo < gap.lo && gap.lo < own.hi && own.hi < gap.hi);
  }
  return low && high;
}

// Gaps between columns of text and rules, once the graphics are left out.
CJXQDFLR_RangeList CollectWideTextGaps(const ColumnContext& context, const FigureBands& bands, Axis axis) {
  ElementList elements;
  for (const FigureBand& band : bands.items) {
    elements.insert(elements.end(), band.text.elements.begin(), band.text.elements.end());
    elements.insert(elements.end(), band.rules.elements.begin(), band.rules.elements.end());
  }
  const float unit = GetContextMinUnit(context), reach = Along(context.box, axis).Length();
  CJXQDFLR_RangeList ranges = ProjectElementsOnAxis(context, elements, axis), wide;
  std::vector<ColumnBlock> blocks = AnalyzeRanges(context, elements, ranges, axis);
  // The filters get ranges and blocks together, and the loop below relies on them staying in step:
  // gap i lies between blocks i and i + 1.
  RunGapFilters(context, ranges, blocks, unit, FirstOrderChain::kFull);
  for (int i = 0; i < ranges.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = ranges.GapAt(i);
    if (gap.Length() >=
        GetBlockPairGapLimit(context, blocks[i], blocks[i + 1], gap, reach, GapTolerance::kWide, unit)) {
      wide.InsertRange(gap);
    }
  }
  return wide;
}

bool IsFigureBandKept(const ColumnContext& context, const FigureBand& band,
                      const CJXQDFLR_RangeList& text_gaps) {
  const float unit = GetContextMinUnit(context);
  // Any of these three settles it, so such a band is kept even if it would fail the tests below.
  if (band.is_grouped || IsFigureBandRuleDrawing(context, band) || IsFigureBandStandalone(context, band)) {
    return true;
  }
  return HasEnoughFigureContent(context, band) && !MeetsCoveringFigure(context, band) &&
         (IsContentInsideGraphics(context, band, unit) ||
          IsFigureBandBoundedByGaps(context, band, text_gaps)) &&
         !IsContentInsideAnnotations(context, band, unit) && !HasFigureBandMergedGaps(context, band) &&
         !AreFigureBandBlocksFigures(context, band);
}

}  // namespace

bool IsContentInsideGraphics(const ColumnContext& context, const FigureBand& band, float unit) {
  const CJXQDFLR_Rect content = Around(context, band.text, band.rules);
  // The margin is 5% of the graphics' length, held between 0.2 units and one unit. With a unit of
  // 10, a length of 100 gives 5, 20 gives 2 and 400 gives 10. The inner maximum keeps a span
  // without graphics from making it negative.
  const float margin =
      std::min(unit, std::max(0.2f * unit, 0.05f * std::max(0.0f, band.graphics.Span().Length())));
  if (content.HasArea() &&
      !Around(context, band.graphics, band.rules).Inflated(margin, margin).Contains(content)) {
    return false;
  }
  // The box alone would accept text in a hollow between graphics, so the ranges have to cover the
  // text along each axis as well.
  return band.text.across.IsEmpty() ||
         (RangeListCoversAll(band.DrawnAcross(), band.TextAndRulesAcross(), 0.2f * unit) &&
          RangeListCoversAll(band.DrawnOwn(), band.TextAndRulesOwn(), 0.2f * unit));
}

bool IsFigureBandRuleDrawing(const ColumnContext& context, const FigureBand& band) {
  return AskOnce(context, band.answers, FigureBand::Question::kRuleDrawing,
                 [&] { return IsRuleDrawing(context, band); });
}

bool IsContentInsideAnnotations(const ColumnContext& context, const FigureBand& band, float unit) {
  ElementList annotations;
  for (CJXQDFLR_ContentElement* element : band.graphics.elements) {
    if (element->GetKind() == ElementKind::kAnnotation) annotations.push_back(element);
  }
  const CJXQDFLR_Rect around = BoxOf(context, annotations);
  if (!around.HasArea()) return false;
  // Along Y, annotations higher than 1.2 units are more than a label, whatever text they hold.
  if (band.axis == Axis::Y && around.Height() > 1.2f * unit) return false;
  const CJXQDFLR_Rect text = BoxOf(context, band.text.elements);
  return text.HasArea() && around.Inflated(0.2f * unit, 0.2f * unit).Contains(text);
}

bool HasFigureBandMergedGaps(const ColumnContext& context, const FigureBand& band) {
  if (band.axis == Axis::X) return false;
  const ColumnStrips& sections = ColumnContextBuildGaps(context);
  const int place = sections.Find(band.extent);
  // A band that matches no section has no gaps to report.
  return place >= 0 && !BlockMergedRanges(context, sections.items[place]).IsEmpty();
}

bool AreFigureBandBlocksFigures(const ColumnContext& context, const FigureBand& band) {
  if (band.axis == Axis::X) return false;
  const std::span<const ColumnBlock> blocks = CollectBlocksOverlapping(context, band.extent, Axis::Y);
  const auto is_figure = [&](const ColumnBlock& block) { return IsFigureBand(context, block); };
  // Exactly half is enough: 2 of 4 blocks will do. Without the check for emptiness, 0 of 0 would
  // pass as well.
  return !blocks.empty() && std::ranges::count_if(blocks, is_figure) >= 0.5f * blocks.size();
}

void KeepFigures(const ColumnContext& context, FigureBands& bands) {
  if (bands.IsEmpty()) return;
  // The gaps must be collected before any band is dropped, because the text and rules of all bands
  // go into them. Along Y the list stays empty, as IsFigureBandBoundedByGaps refuses that axis
  // anyway.
  CJXQDFLR_RangeList text_gaps;
  if (bands.items[0].axis == Axis::X) text_gaps = CollectWideTextGaps(context, bands, Axis::X);
  RemoveFigureBandsIf(bands,
                      [&](const FigureBand& band) { return !IsFigureBandKept(context, band, text_gaps); });
}

}  // namespace layout::ColumnSplit
