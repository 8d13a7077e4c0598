/*
 * Turns a figure band into a cut of the region along one axis. The bands found for that axis are
 * filtered, a lone band is split again into parts, the parts are filtered once more, and the first
 * band whose strip groups the elements becomes the cut. On the Y axis the first filter also
 * confirms cover records that are reached through the context, so a call can change shared state
 * although the context is const.
 */
#include "layout/columnsplit/figures/figure_cuts.h"

#include <algorithm>

#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/figures/band_checks.h"
#include "layout/columnsplit/figures/band_trimming.h"
#include "layout/columnsplit/figures/covers/cover_checks.h"
#include "layout/columnsplit/figures/figure_band.h"

namespace layout::ColumnSplit {
namespace {

// Whether columns that covers interrupt go on beyond one edge of the band. Then the covers are confirmed.
bool CutsCoveredColumns(const ColumnContext& context, const FigureBand& band) {
  // Pointers, because the records themselves are marked further down.
  std::vector<FigureRecord*> covers;
  for (FigureRecord& cover : FiguresOf(context, FigureKind::kCoversColumns)) {
    if (band.extent.Contains(cover.extent)) covers.push_back(&cover);
  }
  if (covers.empty()) return false;
  // What counts is a section that crosses one edge of the band. One that holds the band, or lies
  // within it, does not go on beyond a single edge.
  for (const ColumnBlock& section : ColumnContextBuildSecondaryGaps(context).items) {
    if (!RangesOverlap(section.extent, band.extent, Touching::DoesNotCount) ||
        section.extent.Contains(band.extent) || band.extent.Contains(section.extent) ||
        BlockMergedRanges(context, section).IsEmpty()) {
      continue;
    }
    const CJXQDFLR_FloatRange common = section.extent.Intersection(band.extent);
    CJXQDFLR_FloatRange inside, outside;
    // With a section at 100..200 and a band at 150..260, a line at 110..120 lies outside and one
    // at 160..170 inside, so the gap 120..160 is tested. A line that reaches over the edge counts
    // as inside, as that is asked first.
    for (const CJXQDFLR_FloatRange& line : context.text_extents.y) {
      if (RangesOverlap(line, common)) {
        inside.Union(line);
      } else if (RangesOverlap(line, section.extent)) {
        outside.Union(line);
      }
    }
    if (!IsCoverGapCandidate(context, FloatRangeGapBetween(inside, outside))) continue;
    for (FigureRecord* cover : covers) cover->is_confirmed = true;
    return true;
  }
  return false;
}

void ResplitSingleFigureBand(const ColumnContext& context, FigureBands& bands) {
  if (bands.Count() != 1) return;
  const FigureBand& whole = bands.items[0];
  const std::optional<CJXQDFLR_RangeList> ranges = SplitSingleBand(context, whole);
  if (!ranges) return;
  FigureBands parts = MakeFigureBands(context, whole.AllElements(), *ranges, whole.axis);
  // In Lite a single part with as many elements as before gains nothing, so the band keeps its
  // extent.
  if (context.edition() == Edition::Lite && parts.Count() == 1 &&
      parts.items[0].AllElements().size() == whole.AllElements().size()) {
    return;
  }
  KeepFigures(context, parts);
  // The reference whole points into bands, so it must not be read after this.
  bands = std::move(parts);
}

// Text, or a row of figures, that runs on across an edge of the column: it is no section of its own.
bool IsCrossedAtItsEdges(const ColumnContext& context, const FigureBand& column) {
  constexpr float kHair = 0.01f;  // points
  const CJXQDFLR_FloatRange& own = column.extent;
  const float margin = 0.75f * GetContextMinUnit(context);
  // With a smallest unit of 8 the margin is 6. For a column at 100..200, a block that ends at 204
  // is not taken to run on, while one that ends at 210 is put to the test.
  const CJXQDFLR_FloatRange around = own.Inflated(margin, margin);
  // Thin stretches just outside both edges, so that a gap of the block's profile can be looked up
  // there.
  const CJXQDFLR_FloatRange before{own.lo - kHair, own.lo}, after{own.hi, own.hi + kHair};
  return std::ranges::any_of(
      CollectBlocksOverlapping(context, column.AllAcross().Extent(), Axis::Y), [&](const ColumnBlock& block) {
        const auto reads_on = [&](float end, float edge) {
          return !around.ContainsValue(end) &&
                 Recognize(context, block, LocalQuestion::kTextReadsOn, CJXQDFLR_FloatRange::At(edge));
        };
        const auto figures_run_on = [&](const CJXQDFLR_FloatRange& beside) {
          return block.profile.FindContainingGap(beside) >= 0 &&
                 Recognize(context, block, LocalQuestion::kFiguresRunOn, beside);
        };
        return reads_on(block.cross_extent.lo, own.lo) || reads_on(block.cross_extent.hi, own.hi) ||
               figures_run_on(before) || figures_run_on(after);
      });
}

}  // namespace

std::optional<ColumnCut> EmitFigureBandSplits(const ColumnContext& context, Axis axis) {
  FigureBands bands = GetContextFigureBands(context, axis);
  if (axis == Axis::Y) {
    // This comes before the split, as covers are matched against the extent of the whole band. It
    // may also leave just one band, which the next step then splits.
    RemoveFigureBandsIf(bands, [&](const FigureBand& band) { return CutsCoveredColumns(context, band); });
  }
  ResplitSingleFigureBand(context, bands);
  RemoveFigureBandsIf(bands, [&](const FigureBand& band) {
    return axis == Axis::X ? IsCrossedAtItsEdges(context, band)
                           : IsLightHighlightBackgroundSpan(context, band.extent, axis);
  });
  for (const FigureBand& band : bands.items) {
    ColumnCut cut;
    cut.axis = axis;
    cut.strips = {{band.extent, CutStrip::Edges::kWidened}};
    // A strip that does not group the elements is passed over, and the next band gets its turn.
    if (!cut.Groups(context, context.elements)) continue;
    if (bands.Count() >= kManyCuts) {
      // This lists the chosen band along with the others that are left.
      for (const FigureBand& each : bands.items)
        cut.alike.push_back({each.extent, CutStrip::Edges::kWidened});
    }
    return cut;
  }
  return std::nullopt;
}

}  // namespace layout::ColumnSplit
