/*
 * Narrows figure bands to the stretch that the figure takes up along the band's own axis.
 * TrimToFigures puts the bands one by one to FindFigureInBand, which first looks for text framed
 * by solid graphics in a rendered picture and, failing that, for text that reads on outside the
 * figure. What it finds is checked against the sections and the lines of text before the band is
 * rebuilt. GetTrailingRecordSpan supplies the rules under a piece of text, so that they leave the
 * band together with it.
 */
#include "layout/columnsplit/figures/band_trimming.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/rule_band.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/thumbnail_color.h"

namespace layout::ColumnSplit {
namespace {

constexpr auto kOnlyMore = Touching::DoesNotCount;

const CJXQDFLR_RangeList& SectionRanges(const ColumnContext& context) {
  return ColumnContextBuildSecondaryGaps(context).ranges;
}

// ---- Graphics that fill the width, with text only in front of or behind them

// Where graphics fill the picture of the band from side to side, and nothing else stands beside them.
std::optional<CJXQDFLR_FloatRange> FindSolidGraphics(const ColumnContext& context, const FigureBand& band) {
  constexpr float kSolid = 0.85f;
  const float unit = GetContextMinUnit(context);
  ElementList elements = band.text.elements;
  elements.insert(elements.end(), band.graphics.elements.begin(), band.graphics.elements.end());
  const CJXQDFLR_PixelGrid grid{UniteElementBoxes(elements, BoxKind::kGlyphs), unit};
  TrimmedBitmap picture = RenderElementsToTrimmedBitmap(grid, elements);
  if (!picture) return {};
  const KeyBitmap pixels(*picture.bitmap);
  // The picture is not turned, while the band's axis belongs to the turned frame; hence the axis
  // is translated here, and the boxes found are turned into the frame below.
  const Axis axis = band.axis == Axis::X ? context.frame.LineAxis() : Other(context.frame.LineAxis());

  const CJXQDFLR_IntRange across = Across(pixels.Bounds(), axis);
  CJXQDFLR_IntRangeSet graphics, text, solid;
  for (int i = 0; i < Along(pixels.Bounds(), axis).Length(); ++i) {
    int covered = 0;
    bool has_text = false;
    pixels.ForEach(PixelRect::FromRanges(axis, CJXQDFLR_IntRange::At(i), across), [&](Argb pixel) {
      // A graphic bit outweighs a text bit, so text counts just where no graphic shares its pixel.
      const bool is_graphic = pixel & kGraphicChannel;
      covered += is_graphic;
      has_text = has_text || (!is_graphic && (pixel & kTextChannel));
    });
    // Of 200 pixels across, more than 170 have to be graphic. Text on such a line is ignored, so
    // the text set holds what stands outside the solid runs.
    const bool is_solid = covered > kSolid * across.Length();
    if (covered > 0) graphics.Insert(CJXQDFLR_IntRange::At(i));
    if (is_solid) solid.Insert(CJXQDFLR_IntRange::At(i));
    if (has_text && !is_solid) text.Insert(CJXQDFLR_IntRange::At(i));
  }
  // Without text outside the solid lines there is nothing to cut off, and graphics in several runs
  // are not taken for one figure.
  if (text.IsEmpty() || graphics.Count() != 1) return {};

  const CJXQDFLR_FloatRange page = Along(context.frame.Turn(context.job().GetPageRect()), band.axis);
  for (const CJXQDFLR_IntRange& run : solid) {
    if (run.Contains(graphics.Extent()) || run.Contains(text.Extent())) continue;
    PixelRect place = PixelRect::FromRanges(axis, run, across);
    // The bitmap was trimmed, so its pixels need the offset back before they can be placed on the
    // grid.
    place = place.Moved(picture.offset);
    const std::optional<CJXQDFLR_Rect> box = PixelRectToRect(grid, place);
    if (!box) continue;
    const CJXQDFLR_FloatRange extent = Along(context.frame.Turn(*box), band.axis);
    if (!extent.IsValid() || extent.Length() < kSolid * unit) continue;
    // The sections that the run meets may stick out by half a unit at most: with a unit of 10, a
    // run from 100 to 200 accepts sections from 95 to 205.
    const CJXQDFLR_FloatRange sections =
        RangeListSpanOverlapping(SectionRanges(context), extent).Intersection(page);
    if (extent.Inflated(0.5f * unit, 0.5f * unit).Contains(sections)) return extent;
  }
  return {};
}

std::optional<CJXQDFLR_FloatRange> FindFramedTextSpan(const ColumnContext& context, const FigureBand& band) {
  const float unit = GetContextMinUnit(context), tenth = GetClampedTenth(unit);
  if (band.text.across.IsEmpty() || band.graphics.across.IsEmpty() || band.extent.Length() < 1.2f * unit ||
      band.graphics.across.ExtremeGap(Extreme::kLargest) > 0.2f * unit ||
      !RangeListCoversAll(band.graphics.own, band.rules.own, tenth) ||
      !RangeListCoversAll(band.graphics.across, band.rules.across, tenth)) {
    return {};
  }
  const std::optional<CJXQDFLR_FloatRange> found = FindSolidGraphics(context, band);
  if (!found) return {};

  CJXQDFLR_RangeList rules = band.rules.own;
  for (const CJXQDFLR_ContentElement* element : band.graphics.elements) {
    if (PathElementRuleTest(*element, unit, /*strict=*/false, /*use_default_thickness=*/true)) {
      rules.InsertRange(Along(BoxOf(context, *element), band.axis));
    }
  }
  // Rules less than 0.2 units apart count as one piece; if such a piece reaches out of the solid
  // part, a cut there would tear it.
  if (RangeListAnyOverlaps(rules, *found, kOnlyMore) &&
      !found->Contains(RangeListSpanOverlapping(WithoutGapsBelow(rules, 0.2f * unit), *found))) {
    return {};
  }
  for (const CJXQDFLR_FloatRange& section : SectionRanges(context)) {
    if (!RangesOverlap(section, *found, kOnlyMore) || found->Contains(section)) continue;
    constexpr float kTable = 0.66f;
    if (ReadTableRows(context, CollectLinesOverlappingSpan(context, section)).share > kTable) return {};
  }
  // The result is the extent of the text that meets the graphics, not of the graphics themselves;
  // it may lack length, which TrimToFigures passes over.
  return RangeListSpanOverlapping(band.text.own, *found);
}

// ---- Lines of text that reach into the band, but read on with those outside

// The gap after a piece of text is clearly wider than that before it, and leads into the figure.
bool PartsTextFromFigure(const ColumnContext& context, const CJXQDFLR_FloatRange& figure,
                         const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& other_gap) {
  // With a unit of 10 and 8 on the other side, the gap has to exceed 12; with 4 there, it has to
  // exceed 10.
  return RangesOverlap(gap, figure, kOnlyMore) && gap.Length() > GetContextMinUnit(context) &&
         gap.Length() > 1.5f * other_gap.Length() && figure.Contains(gap) &&
         IsLineGapJoinable(context, other_gap);
}

// Only text that reads on outside is left out: by its gaps alone, a chart would lose the legend at its edge.
std::optional<CJXQDFLR_FloatRange> FindFigureTextTrim(const ColumnContext& context, const FigureBand& band) {
  const CJXQDFLR_FloatRange text = band.text.Span(), figure = band.DrawnSpan();
  if (!text.HasLength() || figure.Contains(text) ||
      !RangesOverlap(band.text.across.Extent(), band.DrawnAcross().Extent(), kOnlyMore)) {
    return {};
  }
  CJXQDFLR_FloatRange trimmed = band.extent;
  const CJXQDFLR_RangeList& lines = context.text_extents[band.axis];
  for (const CJXQDFLR_FloatRange& piece : band.text.own) {
    // Just pieces that cross an edge of the drawn part are candidates; those inside it, around it
    // or clear of it are left alone.
    if (piece.Contains(figure) || figure.Contains(piece) || !RangesOverlap(piece, figure)) continue;
    const std::optional<RangeNeighbours> gaps = RangeListNeighbours(lines, piece);
    if (!gaps) continue;
    CJXQDFLR_FloatRange left_out = piece;
    if (band.axis == Axis::Y) left_out.Union(GetTrailingRecordSpan(context, piece));
    if (PartsTextFromFigure(context, figure, gaps->after, gaps->before)) {
      // In a list that runs forward, a figure after the piece lies higher, so the low end moves
      // up: a band from 0 to 100 with 0 to 20 left out becomes 20 to 100. In the other direction
      // the ends swap. With several pieces, max and min keep the tightest cut.
      lines.forward ? trimmed.lo = std::max(trimmed.lo, left_out.hi)
                    : trimmed.hi = std::min(trimmed.hi, left_out.lo);
    } else if (PartsTextFromFigure(context, figure, gaps->before, gaps->after)) {
      lines.forward ? trimmed.hi = std::min(trimmed.hi, left_out.lo)
                    : trimmed.lo = std::max(trimmed.lo, left_out.hi);
    }
  }
  if (!trimmed.HasLength() || !band.extent.Contains(trimmed) || trimmed.Contains(band.extent)) return {};
  return trimmed;
}

std::optional<CJXQDFLR_FloatRange> FindFigureInBand(const ColumnContext& context, const FigureBand& band) {
  if (band.graphics.across.IsEmpty() && band.rules.across.IsEmpty()) return {};
  const ColumnBlock* block = FindSingleBlockOverlapping(context, band.extent, band.axis);
  if (!block || IsFigureBand(context, *block)) return {};
  std::optional<CJXQDFLR_FloatRange> found = FindFramedTextSpan(context, band);
  if (!found) found = FindFigureTextTrim(context, band);
  if (!found) return {};

  // The sections take long to find, and are seldom needed.
  const CJXQDFLR_RangeList& sections = SectionRanges(context);
  const CJXQDFLR_FloatRange graphics = band.graphics.Span();
  // When the graphics already hold the sections of this band, but not those of the whole region,
  // the band stays whole.
  if (graphics.Contains(RangeListSpanOverlapping(sections, band.extent)) &&
      !graphics.Contains(sections.Extent())) {
    return {};
  }

  CJXQDFLR_RangeList texts;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(context, *found))
    texts.AddAll(line.item_ranges);
  if (!texts.IsEmpty() && !RangeListCoversAll(band.DrawnAcross(), texts, 0.2f * GetContextMinUnit(context))) {
    return {};
  }
  return found;
}

}  // namespace

void TrimToFigures(const ColumnContext& context, FigureBands& bands) {
  for (int i = 0; i < bands.Count(); ++i) {
    const std::optional<CJXQDFLR_FloatRange> figure = FindFigureInBand(context, bands.items[i]);
    if (!figure || !figure->HasLength()) continue;
    RebuildFigureBandToRange(context, bands.items[i], *figure);
    // Ranges and items run in parallel, so the range takes the extent that the rebuilt band ended
    // up with.
    bands.ranges.SetAt(i, bands.items[i].extent);
  }
}

CJXQDFLR_FloatRange GetTrailingRecordSpan(const ColumnContext& context, const CJXQDFLR_FloatRange& place) {
  if (!place.HasLength()) return {};
  const float unit = GetContextMinUnit(context);
  // From just inside the text down to the middle of the next line.
  const float top = context.edition() == Edition::Full ? place.hi : place.lo;
  // With a unit of 10 and text from 100 to 112, the full edition searches 94 to 114, others 94 to
  // 102.
  CJXQDFLR_FloatRange reach{place.lo - 0.6f * unit, top + 0.2f * unit};
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int last = RangeListFindOverlapping(lines, place, /*first=*/false);
  // The middle of the next line limits the search, so that rules under that line are not taken for
  // this one.
  if (last >= 0 && last + 1 < lines.Count()) reach.lo = std::max(reach.lo, lines.At(last + 1).Center());
  CJXQDFLR_FloatRange span;
  for (const RuleBand& rule : GetContextBlockList(context, Axis::Y)) {
    if (rule.kind == RuleBand::Kind::kOfText && RangesOverlap(rule.extent, reach, kOnlyMore)) {
      span.Union(rule.extent);
    }
  }
  return span;
}

}  // namespace layout::ColumnSplit
