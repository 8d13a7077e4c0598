/*
 * Removes from a region's list the bands that belong to figures, so that the region is not cut
 * there. The filters work in place on one list, one after the other, and each sees only what the
 * earlier ones have left. Most of them judge a band by itself, from the blocks, figures and
 * sections of the context, while one looks at the remaining bands as a whole and clears the list
 * or leaves it alone. Which filters run depends on the direction of the first band and on the
 * edition.
 */
#include "layout/columnsplit/rules/cuts_in_figures.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/figures/covers/figure_record.h"
#include "layout/columnsplit/figures/figure_band.h"
#include "layout/columnsplit/relations/aligned_spans.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {
namespace {

using Bands = std::vector<RuleBand>;

// Rules in a part of the page that is to be cut into columns first.
void RemoveRecordsInGapListBlocks(const ColumnContext& context, Bands& bands) {
  const CJXQDFLR_RangeList related = GetEnclosingSpans(context);
  for (ColumnBlock& section : ColumnContextBuildGaps(context).items) {
    const auto sticks_out = [&](const CJXQDFLR_FloatRange& span) {
      return RangesOverlap(span, section.extent, Touching::DoesNotCount) && !section.extent.Contains(span);
    };
    // A section is left alone when an enclosing span crosses its border, since the two then do not
    // nest, or when no gap is left in it to make columns.
    if (std::ranges::any_of(related, sticks_out) || CloseInnerGaps(context, section).IsEmpty()) continue;
    // Only bands wholly inside the section go; one that reaches over its border is kept.
    std::erase_if(bands, [&](const RuleBand& band) { return section.extent.Contains(band.extent); });
  }
}

void RemoveRecordsAtFigureRecords(const ColumnContext& context, Bands& bands) {
  std::vector<std::pair<const FigureRecord*, FigureKind>> figures;
  for (const FigureKind kind : {FigureKind::kFloatsInText, FigureKind::kCoversColumns}) {
    for (const FigureRecord* figure : CollectFigureCoversByFlags(context, kind, /*only_confirmed=*/true)) {
      figures.emplace_back(figure, kind);
    }
  }
  // Without figures the sections are not needed, so they are not fetched.
  if (figures.empty()) return;
  const ColumnStrips& sections = ColumnContextBuildSecondaryGaps(context);
  const float tolerance = 0.2f * GetContextMinUnit(context);
  std::erase_if(bands, [&](const RuleBand& band) {
    const int index = sections.Find(band.extent);
    return std::ranges::any_of(figures, [&](const auto& entry) {
      const auto& [figure, kind] = entry;
      // For upright bands the figure must be measured sideways, so its range is taken from the box
      // of its elements instead of its stored extent.
      const CJXQDFLR_FloatRange extent =
          band.IsUpright() ? BoxOf(context, figure->elements).Horizontal() : figure->extent;
      if (RangesOverlap(extent, band.extent, Touching::Counts)) return true;
      // A band that does not meet the figure directly can still go if both lie in the same
      // section. A negative index means that no section was found for the band, and it must be
      // tested before the index is used.
      if (index < 0 || !RangesOverlap(sections.ranges.At(index), figure->extent, Touching::DoesNotCount)) {
        return false;
      }
      // A figure that floats in the text removes the band at once. One that covers columns does so
      // only if some gap of the section has no piece of the band within a fifth of a unit; a band
      // that matches all the gaps is kept.
      return kind == FigureKind::kFloatsInText ||
             std::ranges::any_of(BlockMergedRanges(context, sections.items[index]),
                                 [&](const CJXQDFLR_FloatRange& gap) {
                                   return !RangeNearList(gap, band.profile, tolerance);
                                 });
    });
  });
}

// Rules between the pieces of one figure, such as the coloured cells of a table.
void RemoveFragFigureStripRecords(const ColumnContext& context, Bands& bands) {
  // Reads the axis from the first band, so the list must not be empty.
  const ColumnStrips& blocks = GapContextStrips(context, bands[0].axis);
  const CJXQDFLR_RangeList pieces =
      WithoutGapsBelow(blocks.ranges, GetClampedTenth(GetContextMinUnit(context)));
  const CJXQDFLR_RangeList figures = GetContextFigureBands(context, bands[0].axis).ranges;
  std::erase_if(bands, [&](const RuleBand& band) {
    // The index is tested first, as it is used to reach the block in the last condition.
    const int index = blocks.Find(band.extent);
    return index >= 0 && RangeListAnyOverlaps(figures, band.extent, Touching::Counts) &&
           IsFragFigureBlock(context, blocks.items[index], pieces);
  });
}

// Whether the bands are the rulings of one thing that fills the region, such as a table with coloured cells.
bool AreRulingsOfOneFigure(const ColumnContext& context, const Bands& bands) {
  using Run = RuleBand::Run;
  // Needs at least one band. A lone band is not asked for its place in a run, while several must
  // form exactly one run: first, any number of middle ones, last.
  const RuleBand &first = bands.front(), &last = bands.back();
  if (bands.size() > 1 && (first.run != Run::kFirst || last.run != Run::kLast ||
                           !std::all_of(bands.begin() + 1, bands.end() - 1,
                                        [](const RuleBand& band) { return band.run == Run::kMiddle; }))) {
    return false;
  }
  const Axis axis = first.axis;
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_RangeList& content = GapContextRangesForAxis(context, axis);
  // The content must be closed up but for tiny gaps, and a single figure must fill it. A second
  // figure, or a wide gap, means that the region holds more than one thing.
  if (content.ExtremeGap(Extreme::kLargest) > GetClampedTenth(unit)) return false;
  const FigureBands& figures = GetContextFigureBands(context, axis);
  if (figures.Count() != 1) return false;
  const FigureBand& figure = figures.items[0];
  const CJXQDFLR_FloatRange reach = figure.DrawnSpan();
  if (!reach.HasLength() || !FloatRangesOverlapByRatio(reach, content.Extent(), 0.9f)) return false;

  CJXQDFLR_RangeList ends;
  ends.InsertRange(first.extent);
  ends.InsertRange(last.extent);
  // Only the graphics that meet the first or last band matter from here on, and the drawn elements
  // are narrowed down to those that overlap them.
  const CJXQDFLR_RangeList crossed = RangeListKeepOverlapping(figure.graphics.own, ends);
  if (crossed.IsEmpty()) return false;
  ElementList drawn = figure.DrawnElements();
  std::erase_if(drawn, [&](const CJXQDFLR_ContentElement* element) {
    return !RangeListAnyOverlaps(crossed, Along(BoxOf(context, *element), axis), Touching::DoesNotCount);
  });
  if (figure.answers.IsYes(FigureBand::Question::kRuleDrawing)) {
    CJXQDFLR_RangeList covered = first.profile;
    covered.AddAll(last.profile);
    // In a drawing made of rules, something drawn at the ends that the two outer rules together do
    // not cover, give or take a fifth of a unit, already settles the answer. If they cover it all,
    // the test below decides.
    if (!RangeListCoversAll(covered, ProjectElementsOnAxis(context, drawn, base::Other(axis)), 0.2f * unit)) {
      return true;
    }
  }
  return DoesPageObjectStraddleSpan(context, ends.Extent(), axis, drawn);
}

// The white bars of a bar code.
bool LiesInBarCode(const ColumnContext& context, const RuleBand& band) {
  // The unit is held at 5 or more, so that tiny text does not shrink the limits. With a unit of 4
  // the longest piece must measure between 7.5 and 27.5.
  const float size = std::max(GetContextMinUnit(context), 5.0f);
  const CJXQDFLR_FloatRange bar = RangeListExtremeRange(band.profile, Extreme::kLargest);
  if (band.is_content || band.kind != RuleBand::Kind::kPlain || band.profile.Count() > 2 ||
      bar.Length() < 1.5f * size || bar.Length() > 5.5f * size) {
    return false;
  }
  return std::ranges::any_of(CollectBlocksOverlapping(context, bar, Axis::Y), [&](const ColumnBlock& block) {
    return Recognize(context, block, LocalQuestion::kBarCode, band.extent);
  });
}

bool LiesInIcons(const ColumnContext& context, const RuleBand& band) {
  if (band.profile.Count() < 2) return false;
  const std::span<const ColumnBlock> blocks =
      CollectBlocksOverlapping(context, band.profile.Extent(), Axis::Y);
  if (blocks.empty()) return false;
  int met = 0, icons = 0;
  for (const ColumnBlock& block : blocks) {
    // The blocks were collected over the whole reach of the band, so those that lie only in the
    // gaps between its pieces are left out of the count.
    if (!RangeListAnyOverlaps(band.profile, block.extent, Touching::DoesNotCount)) continue;
    ++met;
    icons += Recognize(context, block, LocalQuestion::kIconBesideText, band.extent);
  }
  // Two icons out of three met blocks are enough, as 2 is above 1.98, but one out of two is not.
  return icons >= 0.66f * met;
}

// Graphics that were drawn in one go stand on both sides of it.
bool LiesInGraphicRow(const ColumnContext& context, const RuleBand& band) {
  const CJXQDFLR_FloatRange rows = band.profile.Extent();
  if (band.is_content || band.profile.ExtremeGap(Extreme::kLargest) > 0.2f * GetContextMinUnit(context)) {
    return false;
  }
  const ColumnBlock* block = FindSingleBlockOverlapping(context, rows, Axis::Y);
  if (!block || !block->graphic_profile.ContainsRange(band.element_extent)) return false;
  // The block is divided only after the cheaper tests have passed. The place found in its profile
  // is then used as the index of the piece that holds the band.
  block = &Divided(context, *block);
  const int place = IndexOfRangeHolding(block->profile, band.element_extent);
  if (place < 0 || !block->sub_blocks[place].graphic_profile.ContainsRange(rows)) return false;
  ElementList others;
  for (const SharedElements* elements :
       {&block->sub_blocks[place].graphic_elements, &block->sub_blocks[place].line_elements}) {
    for (CJXQDFLR_ContentElement* element : *elements) {
      // Elements at the band's own height are left out, so the answer rests on graphics above or
      // below it.
      if (!RangesOverlap(BoxOf(context, *element).Vertical(), rows, Touching::Counts)) {
        others.push_back(element);
      }
    }
  }
  // A single element proves nothing about a row. It takes a group of at least two whose joint
  // width holds the whole band.
  return std::ranges::any_of(GroupElementsByExactIndexRuns(others), [&](const ElementList& group) {
    return group.size() > 1 && BoxOf(context, group).Horizontal().Contains(band.element_extent);
  });
}

void ClearListOverSingleStrip(const ColumnContext& context, Bands& bands) {
  // The check for an empty list is needed because earlier filters may have removed the last band,
  // and the test reads the first and last ones.
  if (!bands.empty() && AreRulingsOfOneFigure(context, bands)) bands.clear();
}
void RemoveBarCodeGapRecords(const ColumnContext& context, Bands& bands) {
  std::erase_if(bands, [&](const RuleBand& band) { return LiesInBarCode(context, band); });
}
void RemoveIconGapRecords(const ColumnContext& context, Bands& bands) {
  std::erase_if(bands, [&](const RuleBand& band) { return LiesInIcons(context, band); });
}
void RemoveGraphicRowGapRecords(const ColumnContext& context, Bands& bands) {
  // With several content ranges, or none, the bands are left as they are.
  if (GapContextRangesForAxis(context, Axis::Y).Count() != 1) return;
  std::erase_if(bands, [&](const RuleBand& band) { return LiesInGraphicRow(context, band); });
}

}  // namespace

void RemoveBandsInFigures(const ColumnContext& context, Bands& bands) {
  if (bands.empty()) return;
  // Read before anything is removed, because the list may be empty by the time the direction is
  // needed again.
  const bool is_upright = bands[0].IsUpright();
  if (!is_upright) RemoveRecordsInGapListBlocks(context, bands);
  RemoveRecordsAtFigureRecords(context, bands);
  if (!bands.empty()) RemoveFragFigureStripRecords(context, bands);
  // Comes after the filters for single bands, so that the first and last bands it compares are
  // those that would still cut the region.
  ClearListOverSingleStrip(context, bands);
  if (!is_upright) return;
  RemoveBarCodeGapRecords(context, bands);
  RemoveIconGapRecords(context, bands);
  if (context.edition() == Edition::Full) RemoveGraphicRowGapRecords(context, bands);
}

}  // namespace layout::ColumnSplit
