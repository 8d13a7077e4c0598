/*
 * Judges how figures stand to the running text around, between and beneath them. NoteBrokenColumns
 * stores two findings in the record: whether the figure stands in a column gap, and whether it
 * cuts columns that go on or ties a picture to text outside it. DropBlankUnderlays and
 * DropTableRowFigures erase records from the list, while the remaining entry points answer yes or
 * no and change nothing. A figure's extent runs down the page and its cross extent along the
 * lines, the reverse of the sub-blocks of a row.
 */
#include "layout/columnsplit/figures/covers/cover_checks.h"

#include <algorithm>

#include "layout/basics/box_grid.h"
#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/figures/band_checks.h"
#include "layout/columnsplit/figures/figure_block.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/ink/element_ink.h"

namespace layout::ColumnSplit {
namespace {

// ---- What does a figure interrupt?

// Whether the figure holds all of each piece that it meets. In the full edition it has to meet one.
bool HoldsFlankingPieces(const ColumnContext& context, const ColumnBlock& left, const ColumnBlock& right,
                         const FigureRecord& figure) {
  constexpr Editions kMustMeetOne = kFullOnly;
  // Outside the full edition this starts true, so a figure that meets neither piece passes.
  bool meets_any = !kMustMeetOne[context.edition()];
  for (const ColumnBlock* piece : {&left, &right}) {
    // The pieces are columns, so their extents run along the lines and have to be compared
    // crosswise with those of the figure.
    if (!RangesOverlap(figure.extent, piece->cross_extent) ||
        !RangesOverlap(figure.cross_extent, piece->extent)) {
      continue;
    }
    if (!figure.extent.Contains(piece->cross_extent) || !figure.cross_profile.ContainsRange(piece->extent)) {
      return false;
    }
    meets_any = true;
  }
  return meets_any;
}

// Whether it is one of two figures side by side, each above or below the text of its own column.
bool HasFigureAcrossGap(const ColumnContext& context, const FigureRecord& figure,
                        const CJXQDFLR_FloatRange& gap) {
  constexpr float kMostly = 0.5f;
  const CJXQDFLR_FloatRange& width = figure.cross_extent;
  // With a gap from 100 to 110, a figure from 20 to 105 counts as before it and one from 104 to
  // 190 as after it; one from 20 to 190 is neither.
  const bool is_before = width.lo < gap.lo && width.hi < gap.hi;
  if (!is_before && !(width.hi > gap.hi && width.lo > gap.lo)) return false;
  return std::ranges::any_of(
      CollectBlocksOverlapping(context, figure.extent, Axis::Y), [&](const ColumnBlock& band) {
        return std::ranges::any_of(band.graphic_elements, [&](const CJXQDFLR_ContentElement* other) {
          const CJXQDFLR_Rect box = BoxOf(context, *other);
          // The other graphic has to lie wholly past the figure's edge and share more than half
          // its height: over 40 of 80.
          return (is_before ? box.left > width.hi : box.right < width.lo) &&
                 box.Vertical().Intersection(figure.extent).Length() > kMostly * figure.extent.Length();
        });
      });
}

// Whether it stands in the gap between two columns of a row of text.
bool FillsColumnGap(const ColumnContext& context, const FigureRecord& figure) {
  for (const ColumnBlock& row : ColumnContextBuildSecondaryGaps(context).items) {
    if (row.font_size < kEpsilon) continue;
    // Font sizes of 2, 12 and 40 give 0.5, 2.4 and 5.
    const float tolerance = std::clamp(0.2f * row.font_size, 0.5f, 5.0f);
    for (const CJXQDFLR_FloatRange& gap : CJXQDFLR_RangeList(BlockMergedRanges(context, row))) {
      const int before = IndexOfGapHolding(row.profile, gap);
      // The index names both the gap in the profile and the piece before it, so a piece has to
      // exist on either side.
      if (before < 0 || before + 1 >= std::ssize(row.sub_blocks) ||
          !RangeNearList(gap, figure.cross_profile, tolerance) || HasFigureAcrossGap(context, figure, gap)) {
        continue;
      }
      // A figure above or below the row counts at once; one level with it counts unless it wholly
      // holds the pieces that it meets.
      if (!RangesOverlap(figure.extent, row.extent) ||
          !HoldsFlankingPieces(context, row.sub_blocks[before], row.sub_blocks[before + 1], figure)) {
        return true;
      }
    }
  }
  return false;
}

// Whether the columns of a row go on beyond the band that the figure holds together.
bool GoesOnBeyond(const ColumnContext& context, const ColumnBlock& row, const CJXQDFLR_FloatRange& band,
                  const FigureRecord& figure) {
  constexpr float kBeyond = 0.001f;
  if (figure.extent.Contains(row.extent) ||
      !RangesOverlap(row.extent, figure.extent, Touching::DoesNotCount)) {
    return false;
  }
  const CJXQDFLR_RangeList gaps = BlockMergedRanges(context, row);
  // The step of 0.001 keeps blocks that merely touch the band out of the search: a row from 0 to
  // 100 with a band from 0 to 40 leaves 40.001 to 100.
  const CJXQDFLR_FloatRange beyond = band.lo <= row.extent.lo
                                         ? CJXQDFLR_FloatRange{band.hi + kBeyond, row.extent.hi}
                                         : CJXQDFLR_FloatRange{row.extent.lo, band.lo - kBeyond};
  if (gaps.IsEmpty() || !beyond.HasLength()) return false;
  return !RangeListKeepOverlapping(
              gaps, MergeBlocksRangesInto(context, CollectBlocksOverlapping(context, beyond, Axis::Y)))
              .IsEmpty();
}

bool CutsNeighbourColumns(const ColumnContext& context, const FigureRecord& figure) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.Find(figure.extent);
  if (index < 0) return false;
  const CJXQDFLR_FloatRange band = bands.ranges.At(index);
  const ColumnStrips& rows = ColumnContextBuildSecondaryGaps(context);
  for (int i = 0; i < rows.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = rows.ranges.GapAt(i);
    // The figure bridges the space between these two rows, so it suffices that either one has
    // columns continuing outside the band.
    if (band.Contains(gap) && figure.extent.Contains(gap) &&
        (GoesOnBeyond(context, rows.items[i], band, figure) ||
         GoesOnBeyond(context, rows.items[i + 1], band, figure))) {
      return true;
    }
  }
  return false;
}

// Whether, without the figure, a picture with its text would stand apart from text that the figure joins to
// it.
bool SplitsStripContent(const ColumnContext& context, const FigureRecord& figure) {
  const float unit = GetContextMinUnit(context);
  if (figure.extent.Length() < unit) return false;
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.Find(figure.extent);
  if (index < 0 || bands.items[index].profile.ExtremeGap(Extreme::kLargest) > 0.2f * unit) return false;

  // This is a copy, as removing the figure's elements must leave the strip in the context
  // untouched.
  ElementList rest = bands.items[index].elements;
  RemoveElementsFoundIn(rest, figure.elements);
  const CJXQDFLR_RangeList strips = ProjectElementsOnAxis(context, rest, Axis::Y);
  // With a unit of 12, a line gap of 4 gives min(6, 5) = 5 and one of 30 gives min(6, 15) = 6.
  const float least_gap = std::min(0.5f * unit, std::max(0.5f * context.line_gap, 5.0f));
  if (strips.Count() < 2 || strips.ExtremeGap(Extreme::kLargest) < least_gap) return false;

  const FigureBands parts = MakeFigureBands(context, rest, strips, Axis::Y);
  for (int i = 0; i < parts.GapCount(); ++i) {
    if (parts.ranges.GapAt(i).Length() < least_gap) continue;
    const bool is_picture = IsContentInsideGraphics(context, parts.items[i], unit);
    // A boundary is of interest when one side is a picture and the other is not, so exactly one of
    // the two parts becomes the picture below.
    if (is_picture == IsContentInsideGraphics(context, parts.items[i + 1], unit)) continue;
    const FigureBand &picture = parts.items[is_picture ? i : i + 1],
                     &text = parts.items[is_picture ? i + 1 : i];
    // The text must stick out of the figure in some direction; text wholly inside it is not
    // something the figure joins on from outside.
    if (!picture.graphics.across.IsEmpty() &&
        RangeListCoversAll(picture.graphics.across, picture.text.across, 0.2f * unit) &&
        (!figure.extent.Contains(text.extent) ||
         !RangeListCoversAll(figure.cross_profile, text.text.across, 0.2f * unit))) {
      return true;
    }
  }
  return false;
}

// ---- Does it hide text?

// Whether the row can be read: no part of the figure lies opaque over its texts.
bool IsRowVisible(const ColumnContext& context, const ElementList& row, const FigureRecord& figure) {
  constexpr int kOpaque = 210;
  return std::ranges::none_of(figure.elements, [&](const CJXQDFLR_ContentElement* part) {
    const CJXQDFLR_Rect box = BoxOf(*part, Measure::kFontClipped);
    CJXQDFLR_Rect under;
    for (const CJXQDFLR_ContentElement* element : row) {
      const CJXQDFLR_Rect text = BoxOf(*element, Measure::kFontClipped);
      if (text.Meets(box)) under.Union(text);
    }
    // A part hides text when it meets some, its fill opacity is 210 or more and it shows ink
    // there. Images of the graphic class with sparse ink over the text are let through.
    return under.HasArea() && part->GetOpacity(Paint::kFill) >= kOpaque && !ElementShowsNoInk(*part, under) &&
           !(part->IsImage() && IsGraphicClassElement(context, *part) && ElementInkIsSparse(*part, under));
  });
}

bool HidesRow(const ColumnContext& context, ElementSpan under, const FigureRecord& figure) {
  const int end = figure.indices.Extent().end;
  return std::ranges::any_of(GroupElementsByBridgedIndexRuns(under), [&](const ElementList& row) {
    // Rows that begin at or after the end of the figure's indices are painted on top of it: with
    // an end of 40, a row from 39 is tested and one from 40 is not.
    const CJXQDFLR_IntRange painted = CollectElementIndexRanges(row).Extent();
    return painted.HasLength() && painted.begin < end && !IsRowVisible(context, row, figure);
  });
}

}  // namespace

void NoteBrokenColumns(const ColumnContext& context, FigureRecord& figure) {
  figure.fills_column_gap = FillsColumnGap(context, figure);
  // The strip test has to project elements anew, so it runs just when the row test has found
  // nothing.
  figure.cuts_columns = CutsNeighbourColumns(context, figure) || SplitsStripContent(context, figure);
}

void DropBlankUnderlays(const ColumnContext& context, std::vector<FigureRecord>& figures) {
  if (figures.empty()) return;
  const ElementList content = CollectContextBlockElements(context, {.content = true, .rules = true});
  std::vector<CJXQDFLR_Rect> boxes;
  // Boxes and content share their indices, which the grid hands back below.
  for (const CJXQDFLR_ContentElement* element : content) boxes.push_back(BoxOf(context, *element));
  const BoxGrid grid(boxes);
  std::erase_if(figures, [&](const FigureRecord& figure) {
    ElementList under;
    for (const int index : grid.Meeting(figure.Box())) {
      if (boxes[index].Intersects(figure.Box())) under.push_back(content[index]);
    }
    return HidesRow(context, under, figure);
  });
}

bool EnclosesBlock(const ColumnContext& context, const FigureRecord& figure) {
  const float unit = GetContextMinUnit(context);
  const ColumnBlock* block = FindSingleBlockOverlapping(context, figure.extent, Axis::Y);
  if (!block) return false;
  // The first way to qualify: the figure holds the block with its text, and reading does not go on
  // before its first line or after its last. If any of this fails, the frame test at the end still
  // decides.
  if (figure.extent.Contains(block->extent) &&
      RangeListCoversAll(figure.cross_profile, block->text_profile, unit)) {
    const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, figure.extent);
    const auto goes_on = [&](const ColumnTextLine& line, Neighbour side) {
      const ColumnTextLine* next = NeighbourLine(context, line, side);
      return next && CanJoinLinesAcrossGap(context, line, *next);
    };
    if (!lines.empty() && !goes_on(lines.back(), Neighbour::kAfter) &&
        !goes_on(lines.front(), Neighbour::kBefore)) {
      return true;
    }
  }
  return IsTextInsideGraphicFrames(context, *block) &&
         IsFragFigureBlock(
             context, *block,
             RangeListCopyClosingGaps(GapContextRangesForAxis(context, Axis::Y), GetClampedTenth(unit)));
}

void DropTableRowFigures(const ColumnContext& context, std::vector<FigureRecord>& figures) {
  constexpr float kLikeRows = 0.66f + kEpsilon;
  const float unit = GetContextMinUnit(context);
  CJXQDFLR_RangeList tables, others;  // what has been looked at
  const auto is_table = [&](const CJXQDFLR_FloatRange& rows) {
    // Figures can share sections, so answers are kept, and a stretch inside one already judged is
    // not read again.
    if (tables.ContainsRange(rows)) return true;
    if (others.ContainsRange(rows)) return false;
    const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, rows);
    const bool is_one = !lines.empty() && ReadTableRows(context, lines).share >= kLikeRows;
    (is_one ? tables : others).InsertRange(rows);
    return is_one;
  };
  std::erase_if(figures, [&](const FigureRecord& figure) {
    // This comes before the size test, so small figures go too once a table around them is known.
    if (tables.ContainsRange(figure.extent)) return true;
    if (figure.extent.Length() < 0.8f * unit || figure.cross_extent.Length() < 5 * unit) return false;
    float in_tables = 0, all = 0;
    for (const CJXQDFLR_FloatRange& rows :
         RangesMeeting(ColumnContextBuildSecondaryGaps(context).ranges, figure.extent)) {
      all += rows.Length();
      if (is_table(rows)) in_tables += rows.Length();
    }
    // Whole sections are weighed by height: with 30 of table and 20 of other rows, 30 exceeds 25
    // and the figure goes.
    return in_tables >= kEpsilon && in_tables > 0.5f * all;
  });
}

bool IsPlainFigure(const ColumnContext& context, const FigureRecord& figure) {
  constexpr float kMostly = 0.7f;
  if (GraphicElementShare(figure.elements, GetContextMinUnit(context), /*recognised_only=*/false) < kMostly) {
    return false;
  }
  const ColumnBlock* block = FindSingleBlockOverlapping(context, figure.extent, Axis::Y);
  return block && IsFigureBand(context, *block);
}

bool IsCoverGapCandidate(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int index = IndexOfGapHolding(lines, gap);
  if (!gap.IsValid() || index < 0) return false;
  // The whole space between the lines is judged, which may be wider than the gap asked about.
  const CJXQDFLR_FloatRange line_gap = lines.GapAt(index);
  if (line_gap.Length() > GetLargeGapThreshold(context) &&
      TestSpanAgainstProfile(lines, line_gap, GapSides::kBoth, 1.5f, /*fallback=*/true)) {
    return false;
  }
  // One section must also hold the gap whole, which rules out gaps between sections.
  return WereWrittenAsGroup(context, gap) &&
         ColumnContextBuildSecondaryGaps(context).ranges.ContainsRange(gap);
}

}  // namespace layout::ColumnSplit
