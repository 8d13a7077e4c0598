// Do two neighbouring rows of a grid hold the same kind of things at the same places?

#include <algorithm>
#include <cmath>

#include "layout/basics/range_queries.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/grids/figure_ranges.h"
#include "layout/columnsplit/relations/grids/grid_finders.h"
#include "layout/elements/content_element.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {
namespace {

// Spans both rows and the gap between them, so that figures of the two rows can be looked up in
// one go.
CJXQDFLR_FloatRange RowsOf(const GridRow& above, const GridRow& below) {
  return GridCellEnvelope(above).United(GridCellEnvelope(below));
}

// ---- Painting order

// The text that the cell mainly holds.
CJXQDFLR_IntRange FlowOfCell(const ColumnContext& region, const GridCellRecord& cell) {
  ElementList texts;
  // A cell may reach over several bands, so its texts are gathered band by band before the main
  // flow is chosen from all of them.
  for (const ColumnBlock& band : CollectBlocksOverlapping(region, cell.across_rows, Axis::Y)) {
    const ElementList here = ElementsOver(region, band.text_elements, cell.across_columns, Axis::X);
    texts.insert(texts.end(), here.begin(), here.end());
  }
  return DominantFlowIndexRange(region, texts);
}

// Null unless the cells were written from the first to the last.
CJXQDFLR_IntRange FlowOfRow(const ColumnContext& region, const GridRow& row) {
  CJXQDFLR_IntRange all;
  for (const GridCellRecord& cell : row) {
    const CJXQDFLR_IntRange flow = FlowOfCell(region, cell);
    // A cell without a flow spoils the whole row, just as one that begins before the end of those
    // to its left. Flows 0 to 5 and 5 to 9 give 0 to 9; in the opposite order they give null.
    if (flow.IsNull() || (all.HasLength() && flow.begin < all.end)) return {};
    all.Union(flow);
  }
  return all;
}

// Tells rows from columns by the order of writing; which row came first does not matter. Take two
// columns written downwards, with cell flows 0 to 5 and 10 to 15 above, 5 to 10 and 15 to 20
// below. The rows then span 0 to 15 and 5 to 20, which overlap, so the answer is no. Written row
// by row they would span 0 to 10 and 10 to 20, and pass.
bool AreWrittenApart(const ColumnContext& region, const GridRow& above, const GridRow& below) {
  const CJXQDFLR_IntRange upper = FlowOfRow(region, above);
  const CJXQDFLR_IntRange lower = upper.IsValid() ? FlowOfRow(region, below) : CJXQDFLR_IntRange{};
  return lower.IsValid() && (lower.begin >= upper.end || upper.begin >= lower.end);
}

struct RowImages {
  // Spans the images of all cells, with whatever was painted between them.
  CJXQDFLR_IntRange indices;
  int cells = 0;  // that have images
};

// Nothing when there are none, or they were not painted from the first cell to the last.
std::optional<RowImages> ImagesOfRow(const ColumnContext& region, const GridRow& row) {
  RowImages images;
  CJXQDFLR_IntRange last;
  for (const GridCellRecord& cell : row) {
    ElementList found;
    for (const ColumnBlock& band : CollectBlocksOverlapping(region, cell.across_rows, Axis::Y)) {
      const ColumnBlock& divided = Divided(region, band);
      for (const ColumnBlock& piece : divided.sub_blocks) {
        // A piece that merely touches the edge of the cell belongs to its neighbour.
        if (!RangesOverlap(piece.extent, cell.across_columns, Touching::DoesNotCount)) continue;
        std::ranges::copy_if(
            piece.graphic_elements, std::back_inserter(found),
            [](const CJXQDFLR_ContentElement* element) { return element->GetKind() == ElementKind::kImage; });
      }
    }
    // Cells without images are passed over, so the order is checked against the last cell that had
    // some.
    if (found.empty()) continue;
    const CJXQDFLR_IntRange here = CollectElementIndexRanges(found).Extent();
    if (last.HasLength() && here.begin < last.end) return std::nullopt;
    ++images.cells;
    images.indices.Union(here);
    last = here;
  }
  return images.indices.HasLength() ? std::optional(images) : std::nullopt;
}

// ---- Text

struct CellText {
  CJXQDFLR_FloatRange extent;  // along the lines
  CJXQDFLR_IntRange indices;
  float font_size = 0;  // the mean over the lines
};

// Cuts each line down to the column and joins the parts. The lines must be those of one row, since
// nothing here checks their height.
std::optional<CellText> TextOfCell(const ColumnContext& region, std::span<const ColumnTextLine> lines,
                                   const CJXQDFLR_FloatRange& column) {
  CellText text;
  int count = 0;
  for (const ColumnTextLine& line : lines) {
    if (!RangesOverlap(line.cross_extent, column)) continue;
    std::optional<ColumnTextLine> part = ExtractSubLine(region, line, column);
    ++count;
    if (!part) continue;
    text.extent.Union(part->cross_extent);
    text.indices.Union(part->index_range);
    text.font_size += GetLineFontSize(region, *part).value_or(0);
  }
  // Nothing is returned if no line reaches into the column, which also keeps the division below
  // from dividing by zero.
  if (count == 0) return std::nullopt;
  text.font_size /= count;
  return text;
}

// ---- Marks

// Whether all drawn things of the band in the column are narrow rules, or symbols of its text.
bool HasMarksOnly(const ColumnContext& region, const ColumnBlock* band, const CJXQDFLR_FloatRange& column) {
  // Without a single band at the place of the mark there is nothing to judge, and that counts as
  // no.
  if (!band) return false;
  const float thin = GetContextMinUnit(region) / 2;
  return std::ranges::all_of(Divided(region, *band).sub_blocks, [&](const ColumnBlock& piece) {
    // Pieces that stick out of the column are not held against it; only those wholly inside are
    // judged.
    if (!column.Contains(piece.extent)) return true;
    // A graphic that shares its stretch with text is let through only as a symbol within that
    // text. A picture behind or beside the words ends the test.
    if (!piece.graphic_profile.IsEmpty() && !piece.text_profile.IsEmpty() &&
        RangesOverlap(piece.graphic_profile.Extent(), piece.text_profile.Extent()) &&
        !IsInlineGraphicsBlock(region, piece)) {
      return false;
    }
    if (piece.line_profile.IsEmpty()) return true;
    const CJXQDFLR_FloatRange width = BoxOf(region, piece.line_elements).Horizontal();
    // With a smallest unit of 10, the rules of a piece may extend over 5 at most in the profile
    // and must be at least 5 wide on the page, so mere dots do not pass as rules.
    return piece.line_profile.Extent().Length() <= thin && !(thin > width.Length());
  });
}

}  // namespace

// Looks for cells with one figure above the gap and one of like size below it. Text that runs on
// across the gap rules the grid out before any figure is looked up.
bool HaveFiguresAroundGap(const ColumnContext& region, const GridRow& above, const GridRow& below) {
  if (above.size() < 2 || above.size() != below.size()) return false;
  const CJXQDFLR_FloatRange gap = GridCellEnvelopeGap(above, below), rows = RowsOf(above, below);
  if (WereWrittenAsGroup(region, gap)) return false;
  const float unit = GetContextMinUnit(region);
  const auto passed = std::ranges::count_if(above, [&](const GridCellRecord& cell) {
    const auto figures = FiguresAt(region, rows, Axis::Y, cell.across_columns);
    // The lookup covers both rows, so two figures are expected: one for each row.
    if (!figures || figures->Count() != 2) return false;
    const float longer = figures->ExtremeLength(Extreme::kLargest);
    const float shorter = figures->ExtremeLength(Extreme::kSmallest);
    // With a unit of 10, figures of 40 and 55 pass, since they differ by no more than 18. Figures
    // of 40 and 60 do not, nor does one that is less than 18 high.
    if (longer - shorter > 1.8f * unit || shorter < 1.8f * unit) return false;
    // The space between the figures must be the gap itself, as it appears in this column, to a
    // fifth of a unit at both ends. Otherwise other content lies between the figures.
    const CJXQDFLR_FloatRange there = GetNeighbourGapInSpan(region, gap, cell.across_columns, Axis::Y);
    return there.IsValid() &&
           RangesWithinDistance(there, figures->GapAt(0), 0.2f * unit, Align::StartsAndEnds);
  });
  // Half of the cells suffice, rounded down: one of three, two of five. The others may hold text
  // or nothing.
  return passed > 0 && passed >= std::ssize(above) / 2;
}

// Compares the figures cell by cell, first down the column and then across it. Unlike the other
// tests by cell, this one accepts rows of a single cell, and it leaves the order of writing to the
// end.
bool HaveFiguresInLine(const ColumnContext& region, const GridRow& above, const GridRow& below) {
  if (above.size() != below.size()) return false;
  const float unit = GetContextMinUnit(region);
  const CJXQDFLR_FloatRange rows = RowsOf(above, below);
  for (size_t i = 0; i < above.size(); ++i) {
    const GridCellRecord &upper = above[i], &lower = below[i];
    auto figures = FiguresAt(region, rows, Axis::Y, upper.across_columns);
    if (!figures || figures->Count() < 2) return false;
    // Must come before the check of the smallest height, or a small symbol within a line of text
    // would fail the whole grid.
    DropRangesInsideOneLine(region, *figures);
    if (figures->ExtremeLength(Extreme::kSmallest) < unit) return false;

    auto in_upper = FiguresAt(region, upper.across_columns, Axis::X, upper.across_rows);
    auto in_lower = FiguresAt(region, lower.across_columns, Axis::X, lower.across_rows);
    // Symbols within text are taken out of both lists before they are counted, since the wording
    // of two cells may differ where their figures match.
    if (!in_upper || !in_lower || !DropInlineGraphicsRanges(region, *in_upper) ||
        !DropInlineGraphicsRanges(region, *in_lower) || in_upper->Count() != in_lower->Count()) {
      return false;
    }
    for (int k = 0; k < in_upper->Count(); ++k) {
      // Both ends have to agree to within a unit, so a figure of another width fails even if it
      // starts at the same place.
      if (!RangesWithinDistance(in_upper->At(k), in_lower->At(k), unit, Align::StartsAndEnds)) return false;
    }
  }
  return AreWrittenApart(region, above, below);
}

// Goes by painting order alone, not by places, so the rows may differ in their number of cells.
// The upper row has to come first, and at least one row needs images in two cells; single images
// one below the other make no grid.
bool HaveImagesInOrder(const ColumnContext& region, const GridRow& above, const GridRow& below) {
  const std::optional<RowImages> upper = ImagesOfRow(region, above), lower = ImagesOfRow(region, below);
  return upper && lower && upper->indices.end < lower->indices.begin &&
         (upper->cells > 1 || lower->cells > 1);
}

bool HaveTextsInLine(const ColumnContext& region, const GridRow& above, const GridRow& below) {
  // Columns of text look the same where their paragraphs end at one height, but they are written downwards.
  constexpr float kWiderThanParagraphs = 2.5f;
  if (above.size() < 2 || above.size() != below.size()) return false;
  const CJXQDFLR_FloatRange upper_rows = GridCellEnvelope(above), lower_rows = GridCellEnvelope(below);
  const float upper_height = upper_rows.Length(), lower_height = lower_rows.Length();
  // Rows of 20 and 30 still pass, 20 and 31 do not.
  if (upper_height > 1.5f * lower_height || lower_height > 1.5f * upper_height) return false;

  const float unit = GetContextMinUnit(region);
  const std::span<const ColumnTextLine> upper_lines = CollectLinesOverlappingSpan(region, upper_rows);
  const std::span<const ColumnTextLine> lower_lines = CollectLinesOverlappingSpan(region, lower_rows);
  CJXQDFLR_IntRangeSet taken;
  // Changes `taken` as it goes, so it has to stay last in the conditions below: a cell enters its
  // texts only once all else about it fits. After 0 to 5, a range from 4 to 8 is refused because 4
  // is taken. A range without length passes.
  const auto take = [&](const CJXQDFLR_IntRange& indices) {  // no text may stand in two cells
    if (indices.HasLength() && (taken.ContainsRange(CJXQDFLR_IntRange::At(indices.begin)) ||
                                taken.ContainsRange(CJXQDFLR_IntRange::At(indices.end - 1)))) {
      return false;
    }
    taken.InsertRange(indices);
    return true;
  };
  // Once the cells match, there are two ways to pass. With a unit of 10, a gap of more than 25 is
  // enough by itself; a narrower one needs rows that were written one after the other.
  return std::ranges::all_of(
             above,
             [&](const GridCellRecord& cell) {
               const CJXQDFLR_FloatRange& column = cell.across_columns;
               const auto figures = FiguresAt(region, upper_rows.United(lower_rows), Axis::Y, column);
               // One figure in the column of either row ends the test, as does a failed lookup.
               if (!figures || !figures->IsEmpty()) return false;
               const auto upper = TextOfCell(region, upper_lines, column),
                          lower = TextOfCell(region, lower_lines, column);
               // The texts need to share only one edge, left or right, because their lengths
               // differ from row to row. The mean font sizes may differ by a fifth of a unit, 2
               // for a unit of 10.
               return upper && lower && std::fabs(upper->font_size - lower->font_size) <= 0.2f * unit &&
                      RangesWithinDistance(upper->extent, lower->extent, unit, Align::StartsOrEnds) &&
                      take(upper->indices) && take(lower->indices);
             }) &&
         (GridCellEnvelopeGap(above, below).Length() > kWiderThanParagraphs * unit ||
          AreWrittenApart(region, above, below));
}

// Covers grids whose drawn things are just rules and symbols, such as forms. Since such marks
// occur in running text too, the rows must also have been written apart.
bool HaveMarksOnly(const ColumnContext& region, const GridRow& above, const GridRow& below) {
  if (above.size() < 2 || above.size() != below.size()) return false;
  const CJXQDFLR_FloatRange rows = RowsOf(above, below);
  return std::ranges::all_of(above,
                             [&](const GridCellRecord& cell) {
                               const auto marks = FiguresAt(region, rows, Axis::Y, cell.across_columns);
                               // At least two marks are asked for in every column, and the band
                               // around each of them must pass by itself.
                               return marks && marks->Count() >= 2 &&
                                      std::ranges::all_of(*marks, [&](const CJXQDFLR_FloatRange& mark) {
                                        return HasMarksOnly(region,
                                                            FindSingleBlockOverlapping(region, mark, Axis::Y),
                                                            cell.across_columns);
                                      });
                             }) &&
         AreWrittenApart(region, above, below);
}

}  // namespace layout::ColumnSplit
