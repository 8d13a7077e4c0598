// Text that runs across columns gets a row of its own: passes of line_passes.h.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

constexpr float kPointLength = 1e-6f;

// Letters of one word, and words of one text, are closer than that.
CJXQDFLR_RangeList JoinWords(const TableGridBand& line) {
  // With characters 6 wide, a gap of 8 is closed and one of 10 stays.
  return WithoutGapsBelow(line.cross_extents, 1.5f * line.char_width);
}

bool IsOfUsualHeight(const TableGridBand& line, float height) {
  return line.char_height <= 1.5f * height && height <= 1.5f * line.char_height;
}

// The cell whose rows may hold such lines.
struct CrossedCell {
  const Area& area;
  CJXQDFLR_Rect page;
  CharSize character;
};

// What the columns of a row cover, without lines of text that run on over them.
CJXQDFLR_RangeList CoverOfColumns(const CrossedCell& cell, const TextRows& lines) {
  CJXQDFLR_RangeList cover;
  for (const TableGridBand& line : lines) {
    if (line.cross_extents.IsEmpty()) continue;
    const CJXQDFLR_RangeList words = JoinWords(line);
    // A single phrase is left out if it is wider than half the cell, or if its height is usual,
    // even when it is short. What counts are lines in several pieces, and short ones of odd
    // height.
    const bool runs_on =
        line.along_extents.Count() == 1 && words.Count() == 1 &&
        (words.At(0).Length() > 0.5f * cell.page.Width() || IsOfUsualHeight(line, cell.character.height));
    if (!runs_on) cover.AddAll(line.cross_extents);
  }
  return cover;
}

// Where the second column begins: at a rule in the header, or at a gap that header and body share.
std::optional<CJXQDFLR_FloatRange> FindCrossedGap(Fill& fill, const CrossedCell& cell) {
  const std::vector<Area> rows = cell.area.Rows();
  const Area& header = rows.front();
  // Without a caption, a first row higher than kLowHeader isn't taken for a header, and no gap is
  // sought.
  if ((!fill.lines.has_caption && header.Height() > kLowHeader) || header.Text().empty()) return std::nullopt;
  const std::optional<HeaderCells> cells = BuildHeaderCellList(fill, header, /*bridge=*/true);
  if (cells && !cells->columns.empty()) {
    // If the header has cells, the gap is a strip one character wide that ends where the first of
    // them begins: for 120 and characters 6 wide, 114 to 120. It doesn't reach beyond the left
    // side of the crossed cell.
    const std::optional<CJXQDFLR_Rect> first = header.Part(Axis::X, cells->columns.front()).PageBox();
    if (!first) return std::nullopt;
    return CJXQDFLR_FloatRange{std::max(cell.page.left, first->left - cell.character.width), first->left};
  }

  TextRows lines;
  CJXQDFLR_RangeList header_cover, body_cover;
  for (size_t i = 0; i < rows.size(); ++i) {
    const TextRows& of_row = rows[i].Text();
    lines.insert(lines.end(), of_row.begin(), of_row.end());
    (i == 0 ? header_cover : body_cover).AddAll(CoverOfColumns(cell, of_row));
  }
  CJXQDFLR_RangeList cover = header_cover;
  cover.AddAll(body_cover);
  const std::optional<CJXQDFLR_Rect> header_page = header.PageBox();
  if (!header_page) return std::nullopt;
  CJXQDFLR_RangeList columns = cover;  // loses its gaps as they are proposed
  const std::vector<float> places = ProposeHeaderSeparators(
      fill, {lines, *header_page, columns, header_cover, body_cover, cell.character.width});
  if (places.empty()) return std::nullopt;
  // The first proposal is looked up in cover, as columns may have lost that gap by now.
  const int gap = RangeListIndexAt(cover, places.front());
  return gap < 0 ? std::nullopt : std::optional(cover.GapAt(gap));
}

bool CrossesGap(const CrossedCell& cell, const TableGridBand& line, const CJXQDFLR_FloatRange& gap) {
  constexpr float kMaxWidth = 0.75f;
  if (line.along_extents.Count() != 1 || line.cross_extents.IsEmpty()) return false;
  const CJXQDFLR_RangeList words = JoinWords(line);
  if (words.Count() != 1) return false;
  const CJXQDFLR_FloatRange text = words.At(0);
  // For a cell from 50 to 450, characters 6 wide and a gap from 114 to 120, the text must begin
  // between 50 and 74, end beyond 114 and be at most 300 long.
  return text.lo < gap.lo && text.hi > gap.hi - line.char_width && text.lo >= cell.page.left &&
         text.lo - cell.page.left <= 4 * line.char_width && text.Length() <= kMaxWidth * cell.page.Width() &&
         IsOfUsualHeight(line, cell.character.height) &&
         std::ranges::none_of(Gaps(line.cross_extents), [&](const RangeGap& blank) {
           return blank.range.Intersection(gap).Length() > line.char_width;
         });
}

// The lines of text next to one. A line that fills its row has them in the rows around it.
struct Neighbours {
  // Both point into lists of lines held elsewhere, which must outlive them. Null means that there
  // is no such line.
  const TableGridBand *above = nullptr, *below = nullptr;
};
Neighbours NeighboursOf(std::span<const Area> rows, size_t row, const TextRows& lines, size_t index) {
  if (lines.size() > 1) {
    return {.above = index > 0 ? &lines[index - 1] : nullptr,
            .below = index + 1 < lines.size() ? &lines[index + 1] : nullptr};
  }
  // A lone line in the first or last row gets no neighbours, nor does one with an empty row on
  // either side. IsTitleInMiddle then refuses it.
  if (row == 0 || row + 1 == rows.size()) return {};
  const TextRows &above = rows[row - 1].Text(), &below = rows[row + 1].Text();
  if (above.empty() || below.empty()) return {};
  return {.above = &above.back(), .below = &below.front()};
}

// A title in the middle of the table, for the rows below it. It isn't aligned with the texts of a column, as
// a second line in one would be.
//
//   France      1.84    8.47    6.22
//             Panel B: Women
//   Norway      8.54    3.22    3.64
bool IsTitleInMiddle(const CrossedCell& cell, const TableGridBand& line, const Neighbours& neighbours) {
  if (line.along_extents.Count() != 1 || line.cross_extents.IsEmpty()) return false;
  const CJXQDFLR_RangeList words = JoinWords(line);
  const CJXQDFLR_FloatRange title = words.Extent();
  // The middle may be off by up to one character: in a cell from 50 to 450 with characters 6 wide,
  // a title from 200 to 304 passes, as 252 is close enough to 250.
  if (words.Count() != 1 || !IsOfUsualHeight(line, cell.character.height) ||
      IsNumberWithoutWords(GetBandText(line)) ||
      std::fabs(title.Center() - cell.page.Horizontal().Center()) > line.char_width) {
    return false;
  }
  const auto is_aligned = [&](const CJXQDFLR_FloatRange& text) {
    return std::min({std::fabs(text.lo - title.lo), std::fabs(text.hi - title.hi),
                     std::fabs(text.Center() - title.Center())}) < line.char_width / 2;
  };
  const auto stands_over_columns = [&](const TableGridBand* neighbour) {
    if (!neighbour) return true;
    const CJXQDFLR_RangeList texts = JoinWords(*neighbour);
    if (texts.Count() < 3 || texts.Front().hi >= title.lo || texts.Back().lo <= title.hi) return false;
    const CJXQDFLR_RangeList met = RangesMeeting(texts, title);
    // A title that meets just one text and is aligned with it may be the next line of the same
    // column, so it is refused, unless that text is a number. The count is tested first because
    // met may be empty.
    return met.Count() != 1 || !is_aligned(met.Front()) ||
           IsNumberWithoutWords(GetBandTextInRange(*neighbour, met.Front()));
  };
  // A missing neighbour passes the test above, so at least one must be there.
  return (neighbours.above || neighbours.below) && stands_over_columns(neighbours.above) &&
         stands_over_columns(neighbours.below);
}

// The blank rows above and below a line of text. Nothing when there is no room for a line.
std::optional<LineCut> CutAround(const Fill& fill, const Area& row, const CJXQDFLR_Rect& page,
                                 const TextRows& lines, size_t index) {
  // Pixel rows grow downwards and places on the page upwards, so the two sets run in opposite
  // order: rows.At(0) is the blank above the text, and page_rows.At(1) is its place on the page.
  LineCut cut;
  const auto add_edge = [&](int pixel, float place) {
    cut.rows.Insert(CJXQDFLR_IntRange::At(pixel));
    cut.page_rows.InsertRange({place, place + kPointLength});
  };
  const auto add_blank = [&](const TableGridBand& lower, const TableGridBand& upper) {
    const CJXQDFLR_FloatRange blank{lower.extent.hi, upper.extent.lo};
    const auto pixels = fill.region().PixelBox({page.left, page.right, blank.lo, blank.hi});
    // Lines that overlap leave no valid blank. Nothing is inserted then, and the count at the end
    // refuses the cut.
    if (!blank.IsValid() || !pixels) return;
    cut.rows.Insert(pixels->Rows());
    cut.page_rows.InsertRange(blank);
  };
  if (index == 0) {
    add_edge(row.Span(Axis::Y).begin, page.top);
  } else {
    add_blank(lines[index], lines[index - 1]);
  }
  if (index + 1 == lines.size()) {
    add_edge(row.Span(Axis::Y).end, page.bottom);
  } else {
    add_blank(lines[index + 1], lines[index]);
  }
  return cut.rows.Count() == 2 && cut.page_rows.Count() == 2 ? std::optional(std::move(cut)) : std::nullopt;
}

// ---- Cuts become lines

bool LiesAmong(CJXQDFLR_IntRange range, CJXQDFLR_IntRange pixels) {
  // The end may be one beyond, as it is for the edge that CutAround sets at the end of a row.
  return range.begin >= pixels.begin && range.end <= pixels.end + 1;
}

// From the top. Nothing when two of them overlap; they may share the blank between them.
std::optional<std::vector<LineCut>> SortCuts(std::vector<LineCut> cuts) {
  // At(0) and At(1) are read from here on, so each cut needs both ranges.
  std::erase_if(cuts, [](const LineCut& cut) { return cut.rows.Count() != 2 || cut.page_rows.Count() != 2; });
  std::ranges::stable_sort(cuts, {}, [](const LineCut& cut) { return cut.rows.At(0).begin; });
  const auto overlap = [](const LineCut& upper, const LineCut& lower) {
    // With a blank from 40 to 44 below the upper text, the lower cut may begin with that same
    // blank or from 44 on, but not with 42 to 50.
    return lower.rows.At(0).begin < upper.rows.At(1).end && lower.rows.At(0) != upper.rows.At(1);
  };
  if (std::ranges::adjacent_find(cuts, overlap) != cuts.end()) return std::nullopt;
  return cuts;
}

void CommitCutsOfCell(Fill& fill, const PixelRect& box, CJXQDFLR_IntRange columns,
                      std::span<const LineCut> cuts) {
  CJXQDFLR_IntRangeSet text_rows;
  for (const LineCut& cut : cuts) {
    const CJXQDFLR_IntRange above = cut.rows.At(0), below = cut.rows.At(1);
    if (!LiesAmong(above, box.Rows()) || !LiesAmong(below, box.Rows())) continue;
    // Added row lines are cut out between the two blanks, where they would run through the text.
    fill.lines.CutRecords(kRowLines, {above.end, below.begin}, {columns});
    const auto add_row = [&](CJXQDFLR_IntRange blank, const CJXQDFLR_FloatRange& page) {
      // For a blank from 40 to 44 the line goes at 42. If a separator lies in the blank or a pixel
      // beside it, no line is added, but 42 is still returned as the edge of the text.
      const int middle = blank.begin + blank.Length() / 2;
      const bool has_line = std::ranges::any_of(fill.lines.Separators(kRowLines), [&](int line) {
        return IsLineInside(blank, line - 1) || IsLineInside(blank, line) || IsLineInside(blank, line + 1);
      });
      if (!has_line)
        AddRow(fill, middle, page.Center(), {box.x, box.Columns().end + 1}, "text across columns is a row");
      return middle;
    };
    const int top = add_row(above, cut.page_rows.At(1)), foot = add_row(below, cut.page_rows.At(0));
    text_rows.Insert({top, foot});
  }
  // Lines between columns stop above the text, and begin again below it.
  if (!text_rows.IsEmpty())
    fill.lines.CutRecords(kColumnLines, {columns.begin + 2, columns.end - 1}, text_rows);
}

}  // namespace

//  North       12    15
//  of which without taxes     This line runs across the gap between the columns.
//  South        9    11
void RecordCrossingLineCuts(Fill& fill, const Area& cell) {
  const std::optional<CJXQDFLR_Rect> page = cell.PageBox();
  const std::optional<CharSize> character = cell.Characters();
  // Two column lines are just the sides of the cell: it must not be divided yet.
  if (cell.Lines(kColumnLines).size() != 2 || cell.Lines(kRowLines).size() < 2 || !page || !character) return;
  const CrossedCell crossed{cell, *page, *character};
  const std::optional<CJXQDFLR_FloatRange> gap = FindCrossedGap(fill, crossed);
  const auto crosses_gap = [&](const TableGridBand& line) {
    return gap && gap->HasLength() && CrossesGap(crossed, line, *gap);
  };

  const std::vector<Area> rows = cell.Rows();
  for (size_t r = 0; r < rows.size(); ++r) {
    // A cell of one row has no head. In a head, lines are taken if they cross the gap, but not as
    // titles in the middle.
    const bool is_head = rows.size() > 1 && r == 0;
    const Area row = fill.At(rows[r].box());  // without what was taken out before
    const TextRows& lines = row.Text();
    if (lines.empty()) continue;
    const std::optional<CJXQDFLR_Rect> row_page = row.PageBox();
    if (!row_page) return;
    ElementList taken;
    for (size_t i = 0; i < lines.size(); ++i) {
      if (!crosses_gap(lines[i]) &&
          (is_head || !IsTitleInMiddle(crossed, lines[i], NeighboursOf(rows, r, lines, i)))) {
        continue;
      }
      std::optional<LineCut> cut = CutAround(fill, row, *row_page, lines, i);
      if (!cut) continue;
      // CommitLineCuts turns these into lines later, and knows the cell by its span of columns.
      fill.lines.share.line_cuts[cell.Span(Axis::X)].push_back(std::move(*cut));
      taken.insert(taken.end(), lines[i].elements.begin(), lines[i].elements.end());
    }
    // Once out of the content, the text no longer covers the gap between the columns.
    if (!taken.empty()) fill.content = fill.content.Without(taken);
  }
}

void CommitLineCuts(Fill& fill, const PixelRect& box) {
  SpanTable<std::vector<LineCut>>& cuts = fill.lines.share.line_cuts;
  SpanTable<std::vector<LineCut>> recorded;
  recorded.swap(cuts);
  for (auto& [columns, of_cell] : recorded) {
    // Cuts for columns beyond the box are dropped here, as the swap has emptied the shared table.
    if (!LiesAmong(columns, box.Columns())) continue;
    std::optional<std::vector<LineCut>> sorted = SortCuts(std::move(of_cell));
    // The cells are checked before a line is added: if cuts overlap in one of them, none gets
    // lines.
    if (!sorted) return;
    cuts.emplace(columns, std::move(*sorted));
  }
  for (const auto& [columns, of_cell] : cuts) CommitCutsOfCell(fill, box, columns, of_cell);
}

}  // namespace layout
