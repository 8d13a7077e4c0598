// A header with a rule under the titles that span several columns:
//
//     Region     2021            2022
//              ----------     ----------     each piece is a cell of the header
//              Jan    Jul     Jan    Jul

#include "layout/basics/range_places.h"
#include "layout/basics/typical_size.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/columns/header_strip.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"

namespace layout {
namespace {

constexpr int kRuleGap = 4;  // pixels that a rule may miss

// The only rule inside the header, if it does not simply cross it.
std::optional<Stroke> FindPartialLine(const Area& header) {
  // The share of the width that the pieces must exceed together to count as crossing the header.
  constexpr float kNearlyAll = 0.95f;
  std::optional<Stroke> found;
  for (Stroke& stroke : header.Strokes(kRowLines)) {
    // Where the rule of a neighbour ends at a side of the header, a pixel of it lies inside.
    stroke.runs.RemoveShorterThan(2);
    if (stroke.runs.IsEmpty()) continue;
    // With two rules it is unclear which one parts titles from columns, so neither is used.
    if (found) return std::nullopt;
    found = std::move(stroke);
  }
  if (!found) return std::nullopt;
  const CJXQDFLR_IntRange extent = found->runs.Extent(), columns = header.Span(Axis::X);
  const bool is_one = found->runs.Count() == 1;
  if (is_one && extent.Length() < kRuleGap) return std::nullopt;
  const bool crosses =
      static_cast<float>(found->runs.TotalLength()) > kNearlyAll * static_cast<float>(columns.Length());
  // In a header 200 pixels wide, a rule from 0 to 194 covers more than 190 but misses 6 at the
  // right, so it is still partial. One from 0 to 198 crosses and is dropped. Several pieces that
  // cover more than 190 together are dropped wherever they end.
  const bool stops_short = extent.begin - columns.begin >= kRuleGap || columns.end - extent.end >= kRuleGap;
  return crosses && !(is_one && stops_short) ? std::nullopt : found;
}

// Something stands above the piece, or the text below it has columns.
bool PartsTitleFromColumns(const Area& header, int line, CJXQDFLR_IntRange piece) {
  const PixelRect& box = header.box();
  // The upper area begins one pixel below the top edge and ends at the rule, which keeps the edge
  // line itself out.
  const Area above = header.At({piece.begin, box.y + 1, piece.Length(), line - box.y - 1}),
             below = header.At({piece.begin, line, piece.Length(), box.Rows().end - line});
  const TextRows& lines = below.ContentRows();
  // With nothing below the piece there are no columns to see, so only content above can justify
  // it.
  if (lines.empty()) return !above.ContentRows().empty();
  // The lines below are laid over each other, so a gap counts only where it is open in all of
  // them.
  CJXQDFLR_RangeList content;
  std::vector<float> widths;
  for (const TableGridBand& text : lines) {
    content.AddAll(text.cross_extents);
    widths.push_back(text.char_width);
  }
  const std::optional<float> width = Typical(std::move(widths));
  if (!width) return false;
  return !above.ContentRows().empty() ||
         std::ranges::any_of(Gaps(content), [&](const RangeGap& gap) { return gap.Width() > *width; });
}

// ---- The sides of a cell

struct CellSide {
  Side side;
  int column;  // of pixels, where the rule ends
  float place;
};

// Where the column line goes on through the strip: the rule may end within the text of a neighbour.
std::optional<float> PlaceOfSide(const CellSide& side, float width, CJXQDFLR_RangeList& columns) {
  constexpr float kNear = 0.75f;
  // The gap is closed as it is used, so that the same place is not divided again from the gaps of
  // the text.
  if (CloseGapAt(columns, side.place)) return side.place;
  const int index = IndexOfRangeHolding(columns, CJXQDFLR_FloatRange::At(side.place));
  if (index >= 0) {
    const CJXQDFLR_FloatRange text = columns.At(index);
    if (side.place - text.lo < kNear * width && index >= 2) return columns.GapAt(index - 1).Center();
    // With a width of 8, a text from 100 to 140 and a rule that ends at 135, the 5 units left are
    // fewer than 6, so the line moves to the middle of the next gap. At 130 the rule ends too deep
    // in the text and there is no place.
    if (text.hi - side.place < kNear * width && index + 1 < columns.Count())
      return columns.GapAt(index).Center();
    return std::nullopt;
  }
  // Neither in a gap nor in text: the place is usable only if all content lies on the inner side
  // of it.
  const bool is_outside =
      side.side == Side::Left ? columns.Extent().lo > side.place : columns.Extent().hi < side.place;
  return is_outside ? std::optional(side.place) : std::nullopt;
}

// Returns the column of pixels at which the cell ends.
int CompleteSide(Fill& fill, const Area& strip, const CellSide& side, bool is_outermost, int line,
                 CJXQDFLR_IntRange header, float width, HeaderContent& content) {
  const CJXQDFLR_IntRange columns = strip.Span(Axis::X);
  const int edge = side.side == Side::Left ? columns.begin : columns.end;
  // Ordered by min and max, so the same code serves the left and the right side.
  const CJXQDFLR_IntRange missing{std::min(edge, side.column), std::max(edge, side.column)};
  if (!missing.HasLength()) return side.column;
  // One missing pixel is always filled. Up to 3 are filled only at the outermost cells and only if
  // nothing stands there, since elsewhere the rule may end there on purpose to mark a cell.
  const bool ends_at_strip =
      missing.Length() == 1 || (is_outermost && missing.Length() < kRuleGap &&
                                strip.At(PixelRect::FromRanges(Axis::X, missing, header)).IsEmpty());
  if (ends_at_strip) {
    AddRow(fill, line, std::nullopt, missing, "the rule in a header reaches the next column line");
    return edge;
  }
  if (const std::optional<float> place = PlaceOfSide(side, width, content.all)) {
    // SplitHeaderCells builds content.all anew from header and body, so a gap closed in
    // content.all alone would open again. Closed in the header, it stays closed in the sum.
    CloseGapAt(content.header, *place);
    AddColumn(fill, side.column, place, strip.Span(Axis::Y), "a cell of the header ends here");
  }
  return side.column;
}

// ---- Columns below a cell

// A column line below the rule goes up through the titles where these leave a gap.
void ExtendColumnsIntoTitles(Fill& fill, const Area& titles, int strip_end, float width) {
  constexpr float kWide = 3;
  const CJXQDFLR_Rect& page = fill.region().grid().rect;
  const CJXQDFLR_IntRange rows = titles.Span(Axis::Y);
  const CJXQDFLR_RangeList content = titles.Content(Axis::X);
  for (const RangeGap& gap : Gaps(content)) {
    // Titles have wide spaces too, so only a gap of at least three characters lets a line through.
    if (gap.Width() < kWide * width) continue;
    const std::optional<PixelRect> pixels =
        fill.region().PixelBox({gap.range.lo, gap.range.hi, page.bottom, page.top});
    if (!pixels) continue;
    const CJXQDFLR_IntRange window = pixels->Columns();
    const int middle = window.begin + window.Length() / 2;
    std::optional<int> nearest;
    for (const int column : CollectSpanRulings(fill.lines, kColumnLines, {rows.end, strip_end})) {
      const std::optional<float> place = fill.lines.PagePosition(kColumnLines, column);
      if (column < window.begin || column > window.end || !place || !gap.range.ContainsValue(*place))
        continue;
      // Of several lines in the gap the one nearest to its middle wins, and of two equally near
      // the first.
      if (!nearest || std::abs(column - middle) < std::abs(*nearest - middle)) nearest = column;
    }
    if (nearest && *nearest > window.begin && *nearest < window.end)
      AddColumn(fill, *nearest, std::nullopt, rows, "a column line goes on between titles");
  }
}

void SearchBelowCell(Fill& fill, const Area& strip, CJXQDFLR_IntRange cell, int line,
                     CJXQDFLR_IntRange header, float width) {
  const Area column = strip.Part(Axis::X, cell);
  const Area upper = column.Part(Axis::Y, {header.begin, line}),
             lower = column.Part(Axis::Y, {line, header.end}), body = column.After(kRowLines, header.end);
  // If the titles above the rule have the same columns as the text below it, the rule changes
  // nothing and the cell is divided in one piece from top to bottom.
  if (DoCellRowsShareColumns(std::vector{upper, lower})) {
    DetectColumnSeparators(fill, column);
  } else if (DoCellRowsShareColumns(std::vector{upper, body})) {
    // Titles and body agree, but the text between does not. It is cut out so that it cannot block
    // the gaps, and the columns are sought in the rest.
    DetectColumnSeparators(fill, Area(fill.lines, RecordLineCut(fill, lower), column.box()));
  } else {
    // The flag makes AnswerForWholePart say yes for columns. Its former value is put back at the
    // end, since this search can itself run within another one.
    const bool was_beside = std::exchange(fill.beside_header_cell, true);
    DetectColumnSeparators(fill, column.After(kRowLines, line));
    DetectColumnSeparators(fill, body);
    fill.beside_header_cell = was_beside;
    // Must come last, because it reads the column lines that the two searches above have added
    // below the rule.
    ExtendColumnsIntoTitles(fill, upper, strip.Span(Axis::Y).end, width);
  }
}

}  // namespace

// Pieces of the rule become cells. Nothing is returned, and no row is added, unless every piece
// parts a title from something below or stands under content.
std::optional<HeaderCells> BuildHeaderCellList(Fill& fill, const Area& header, bool bridge) {
  const std::optional<Stroke> line = FindPartialLine(header);
  if (!line) return std::nullopt;
  const std::span<const CJXQDFLR_IntRange> pieces = line->runs.Stored();
  const bool parts_all = std::ranges::all_of(
      pieces, [&](CJXQDFLR_IntRange piece) { return PartsTitleFromColumns(header, line->position, piece); });
  if (!parts_all) return std::nullopt;

  HeaderCells cells{{pieces.front()}, line->position};
  for (const CJXQDFLR_IntRange& piece : pieces.subspan(1)) {
    const int end = cells.columns.back().end, gap = piece.begin - end;
    // A gap of 4 pixels or more with text in it is a column without a rule, such as "Region"
    // between two ruled titles. One pixel at each end is left out of the look.
    const bool is_broken =
        gap >= kRuleGap && !header.At({end + 1, header.box().y, gap - 2, header.Height()}).Text().empty();
    if (is_broken) {
      cells.columns.push_back(piece);
      continue;
    }
    // Otherwise both cells meet in the middle: pieces from 0 to 100 and from 103 to 200 have a gap
    // of 3 and become 0 to 101 and 101 to 200.
    cells.columns.back().end = end + gap / 2;
    cells.columns.push_back({end + gap / 2, piece.end});
    if (bridge) {
      AddRow(fill, line->position, std::nullopt, {end, piece.begin},
             "the rule in a header goes on from cell to cell");
    }
  }
  return cells;
}

void SplitHeaderCells(Fill& fill, const Area& strip, const HeaderCells& cells, CJXQDFLR_IntRange header,
                      float width, HeaderContent& content) {
  for (const CJXQDFLR_IntRange& cell : cells.columns) {
    const std::optional<CJXQDFLR_Rect> box =
        fill.lines.GetCellEdgeValues(PixelRect::FromRanges(Axis::X, cell, header));
    if (!box) continue;
    // Both calls change `content`. In a braced list they are evaluated from left to right, so the
    // left side is completed before the right one is placed.
    const CJXQDFLR_IntRange columns{
        CompleteSide(fill, strip, {Side::Left, cell.begin, box->left}, cell == cells.columns.front(),
                     cells.line, header, width, content),
        CompleteSide(fill, strip, {Side::Right, cell.end, box->right}, cell == cells.columns.back(),
                     cells.line, header, width, content)};
    // Gaps within the cell or at its sides are settled by the search below it, so they are closed
    // for the later comparison of header and body.
    for (CJXQDFLR_RangeList* list : {&content.header, &content.body}) {
      CloseGapsIf(*list, [&](const RangeGap& gap) {
        return box->Horizontal().Contains(gap.range) || gap.range.ContainsValue(box->left) ||
               gap.range.ContainsValue(box->right);
      });
    }
    // Both are set before the search because code reached from it may read them: SplitFirstColumn,
    // for one, depends on divided_header.
    fill.divided_header = header;
    fill.header_strip = strip.box();
    SearchBelowCell(fill, strip, columns, cells.line, header, width);
  }

  content.all = content.header;
  content.all.AddAll(content.body);
  if (cells.columns.empty()) return;
  CJXQDFLR_IntRange done{cells.columns.front().begin, cells.columns.back().end};
  const CJXQDFLR_IntRange whole = strip.Span(Axis::X);
  // A difference of one pixel at the sides is rounding, and without this a sliver of the strip
  // would stay unfinished.
  if (std::abs(done.begin - whole.begin) < 2) done.begin = whole.begin;
  if (std::abs(done.end - whole.end) < 2) done.end = whole.end;
  Finish(fill, kColumnLines, PixelRect::FromRanges(Axis::X, done, strip.Span(Axis::Y)));
}

// Files the rows of the cell as a cut under its column span and returns the content without the
// text in it. Where the cut cannot be filed, the content comes back whole.
RowContent RecordLineCut(Fill& fill, const Area& cell) {
  const std::optional<CJXQDFLR_Rect> box = cell.PageBox();
  if (!box) return cell.content();
  const CJXQDFLR_IntRange rows = cell.Span(Axis::Y);
  const CJXQDFLR_IntRange top = CJXQDFLR_IntRange::At(rows.begin), bottom = CJXQDFLR_IntRange::At(rows.end);
  LineCut cut{{top, bottom}, {}};
  cut.page_rows.InsertRange({box->bottom, box->bottom});
  cut.page_rows.InsertRange({box->top, box->top});
  // Top and bottom must stay two separate entries. If they fall together on the page, the cut has
  // no height.
  if (rows.Length() < 2 || cut.page_rows.Count() != 2) return cell.content();

  std::vector<LineCut>& cuts = fill.lines.share.line_cuts[cell.Span(Axis::X)];
  // The cuts are kept in order from top to bottom. This finds the first one that ends below the
  // new top; one that ends exactly there only touches and is passed over.
  const auto next = std::ranges::find_if(cuts, [&](const LineCut& other) {
    return other.rows.Count() == 2 && other.rows.At(1).end > rows.begin && other.rows.At(1) != top;
  });
  if (next != cuts.end() && next->rows.At(0).begin <= rows.end && next->rows.At(0) != bottom)
    return cell.content();  // they overlap
  // Inserting before the next cut keeps the order on which the search above relies.
  cuts.insert(next, std::move(cut));
  ElementList cut_out;
  for (const TableGridBand& line : cell.ContentRows())
    cut_out.insert(cut_out.end(), line.elements.begin(), line.elements.end());
  return cell.content().Without(cut_out);
}

}  // namespace layout
