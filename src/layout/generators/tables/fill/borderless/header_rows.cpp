// Cuts the header off a table without lines: see borderless_table.h.

#include <algorithm>

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/borderless/borderless_table.h"
#include "layout/generators/tables/fill/fill_pass.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_kinds.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// The first row, whose lines of text are looked at, and all below it.
struct TopOfTable {
  // With fewer than two row lines, `row` and `rest` both stay the whole table, so `row_lines` has
  // to be checked before they are used. With exactly two, `rest` has no height.
  explicit TopOfTable(const BorderlessTable& table) : whole(table.Whole()), row(whole), rest(whole) {
    const std::vector<int>& lines = whole.Lines(kRowLines);
    row_lines = lines.size();
    if (row_lines < 2) return;
    row = whole.Part(Axis::Y, {lines[0], lines[1]});
    rest = whole.Part(Axis::Y, {lines[1], lines.back()});
  }
  // Both are divided into the same columns.
  bool HasSameColumns() const { return row.Lines(kColumnLines) == rest.Lines(kColumnLines); }

  // `whole` must stay the first of these: members are initialized in the order of declaration, and
  // the other two are copied from it.
  Area whole, row, rest;
  size_t row_lines;
};

enum class FillHeader : bool { kNo, kYes };

// Below line `last` of the first row.
bool CutHeader(BorderlessTable& table, const Area& row, size_t last, FillHeader fill_header) {
  Fill& fill = table.fill;
  const CJXQDFLR_FloatRange upper = row.ContentRows()[last].extent,
                            lower = row.ContentRows()[last + 1].extent;
  const std::optional<CJXQDFLR_Rect> page = row.PageBox();
  if (!page || HasBorderRowAcross(table, {lower.hi, upper.lo})) return false;
  const CJXQDFLR_IntRange columns = table.box.Columns();
  const std::optional<float> y = AddSeparatorBetweenBands(fill, *page, columns, lower, upper);
  const std::optional<int> line = y ? PixelLineAt(fill.lines, kRowLines, *y) : std::nullopt;
  // A line on the top pixel of the table would leave a header without height.
  if (!line || *line <= table.box.y) return false;
  AddRow(fill, *line, *y, columns, "the header ends here");
  // Has to come before MoveTop, since the header's area reaches from the present top of the box to
  // the new line.
  if (fill_header == FillHeader::kYes)
    FillBorderlessGrid(fill, fill.At(PixelRect::FromRanges(Axis::X, columns, {table.box.y, *line})));
  table.MoveTop(*line);
  return true;
}

// ---- What a line of the header is to one column

enum class TitleInColumn : uint8_t { kSeveral, kNone, kOne, kSpansColumns };
using TitlesInColumns = std::vector<TitleInColumn>;

// `cell` is the column's part of the header, `body` what lies below it.
TitleInColumn ClassifyColumnAtLine(const Area& cell, const Area& body, const TableGridBand& line,
                                   const TableGridBand& last) {
  const TableGridBand* title = nullptr;
  for (const TableGridBand& other : cell.ContentRows()) {
    if (!other.extent.Intersects(line.extent)) continue;
    if (title) return TitleInColumn::kSeveral;
    title = &other;
  }
  if (!title) return TitleInColumn::kNone;
  const TitleInColumn by_itself = CountClearGaps(title->cross_extents, title->char_width) > 0
                                      ? TitleInColumn::kSeveral
                                      : TitleInColumn::kOne;
  const std::optional<CharSize> size = body.Characters();
  if (!size) return by_itself;
  CJXQDFLR_RangeList columns = WithoutGapsBelow(body.Content(Axis::X), size->Gap());
  if (columns.Count() < 2) return by_itself;
  // The last line of the header counts as part of the columns. A piece of it across a gap of the
  // body closes that gap, so the title above no longer spans anything there.
  for (const TableGridBand& other : cell.ContentRows()) {
    if (other.extent.Intersects(last.extent)) columns.AddAll(other.cross_extents);
  }
  const float tolerance = AreBandPiecesUnauditedLabels(*title) ? title->char_width / 2 : title->char_width;
  return DoGapsCutRanges(title->cross_extents, columns, tolerance) ? TitleInColumn::kSpansColumns : by_itself;
}

TitlesInColumns ClassifyLine(const TopOfTable& top, const TableGridBand& line) {
  const std::vector<Area> cells = top.row.Columns(), bodies = top.rest.Columns();
  TitlesInColumns titles;
  // Pairs cells and bodies by index, so callers must have checked HasSameColumns.
  for (size_t i = 0; i < cells.size(); ++i)
    titles.push_back(ClassifyColumnAtLine(cells[i], bodies[i], line, top.row.ContentRows().back()));
  return titles;
}

// With up to two columns each of them must have a spanning title; with more, one is enough as long
// as no column holds several. So none and spanning fail together, but none, spanning and none
// pass.
bool SpanColumns(const TitlesInColumns& titles) {
  const auto spanning = std::ranges::count(titles, TitleInColumn::kSpansColumns);
  if (titles.size() <= 2) return !titles.empty() && spanning == std::ssize(titles);
  return spanning > 0 && std::ranges::count(titles, TitleInColumn::kSeveral) == 0;
}

// Asked in both directions because each call takes one line as the measure for the other. The
// tolerance comes from `a` in both, so swapping the arguments can change the answer.
bool StandApart(const TableGridBand& a, const TableGridBand& b) {
  return AreRangeListsMisaligned(a.cross_extents, b.cross_extents, a.char_width) ||
         AreRangeListsMisaligned(b.cross_extents, a.cross_extents, a.char_width);
}

// "2021   2022", "Unaudited   Unaudited", or words beside a number.
bool HasTwoLikeParts(const TableGridBand& line) {
  const CJXQDFLR_RangeList parts = WithoutGapsBelow(line.cross_extents, 4 * line.char_width);
  if (parts.Count() != 2) return false;
  const auto first = CollectBandTextInRange(line, parts.At(0)),
             second = CollectBandTextInRange(line, parts.At(1));
  if (!first || !second) return false;
  return (IsMostlyAsciiAlphanumeric(*first) && IsMostlyDigitsOrHan(*second)) || *first == *second ||
         (IsAuditStatusText(*first) && IsAuditStatusText(*second));
}

// The columns below a header of `count` lines: gaps that it covers for the most part only are closed.
CJXQDFLR_RangeList ColumnsUnderTitles(CJXQDFLR_RangeList body, const CJXQDFLR_FloatRange& titles,
                                      float width) {
  constexpr float kMostOfGap = 0.66f;
  // `i` moves on only when a gap stays: after a merge, the next gap has the same index. With
  // titles at 100-300 and a width of 10, the gap 180-220 stays as it lies inside. Of 280-305 they
  // cover 20 of 25, more than 16.5, so it stays too; of 290-320 only 10 of 30, so it is closed.
  for (int i = 0; i < body.GapCount();) {
    const CJXQDFLR_FloatRange gap = body.GapAt(i);
    const bool stays = titles.Contains(gap) || (gap.Length() > width && gap.Intersection(titles).Length() >
                                                                            kMostOfGap * gap.Length());
    if (stays) {
      ++i;
    } else {
      body.MergeWithNext(i);
    }
  }
  return body;
}

}  // namespace

// Cuts below the run of lines that resemble the first one, which must consist of two like parts
// spanning columns. The header is then filled as a grid of its own.
bool SplitTwoPartHeaderLine(BorderlessTable& table) {
  const TopOfTable top(table);
  if (top.row_lines < 3) return false;
  const TextRows& lines = top.row.ContentRows();
  const bool are_labels = !lines.empty() && AreBandPiecesUnauditedLabels(lines[0]);
  // Three lines are enough only when the first holds audit labels; otherwise it takes four.
  if (lines.size() < 3 || (lines.size() == 3 && !are_labels) || top.row.Lines(kColumnLines).size() < 2 ||
      !top.HasSameColumns() || !HasTwoLikeParts(lines[0])) {
    return false;
  }
  const TitlesInColumns titles = ClassifyLine(top, lines[0]);
  if (!SpanColumns(titles)) return false;
  // Under labels, having two parts is enough to belong to the header. Other lines must be aligned
  // with the first and mean the same to every column.
  const auto goes_on = [&](const TableGridBand& line) {
    if (line.cross_extents.IsEmpty()) return false;
    if (are_labels) return WithoutGapsBelow(line.cross_extents, line.char_width).Count() == 2;
    return !StandApart(line, lines[0]) && ClassifyLine(top, line) == titles;
  };
  const auto end = std::find_if_not(lines.begin() + 1, lines.end(), goes_on);
  // If no line breaks the run, there is nothing below the header and no cut; this also keeps
  // `last` + 1 within the lines.
  return end != lines.end() && CutHeader(table, top.row, end - lines.begin() - 1, FillHeader::kYes);
}

// For a header that begins with one title in one column and blanks in all others. The first line
// that differs from it decides: if it fits, it becomes the last line of the header, and if not,
// nothing is cut.
bool SplitColumnHeaderBlock(BorderlessTable& table) {
  const TopOfTable top(table);
  if (top.row_lines < 3 || top.whole.Lines(kColumnLines).size() < 3) return false;
  const TextRows& lines = top.row.ContentRows();
  if (lines.size() < 4 || top.row.Lines(kColumnLines) != top.whole.Lines(kColumnLines) ||
      !top.HasSameColumns())
    return false;
  const TitlesInColumns titles = ClassifyLine(top, lines[0]);
  if (std::ranges::count(titles, TitleInColumn::kOne) != 1 ||
      std::ranges::count(titles, TitleInColumn::kNone) + 1 != std::ssize(titles)) {
    return false;
  }
  // Stops one line early, so that text is left below the cut.
  for (size_t i = 1; i + 1 < lines.size(); ++i) {
    if (lines[i].cross_extents.IsEmpty() || StandApart(lines[i], lines[0])) return false;
    const TitlesInColumns others = ClassifyLine(top, lines[i]);
    if (others == titles) continue;
    // A column that was blank may now get a title over several columns, while the others must stay
    // as they were. None, one, none can be followed by spanning, one, none, but not by one, one,
    // none.
    const bool are_compatible =
        std::ranges::equal(titles, others, [](TitleInColumn title, TitleInColumn other) {
          return other == title || (title == TitleInColumn::kNone && other == TitleInColumn::kSpansColumns);
        });
    return are_compatible && CutHeader(table, top.row, i, FillHeader::kYes);
  }
  return false;
}

// Looks for lines centred below each other at the top and cuts below them if they stand over at
// least two columns. Where they fill the entire first row, the row line below is there already and
// only the top of the table moves.
bool SplitHeaderLines(BorderlessTable& table) {
  constexpr size_t kMaxLines = 3;
  constexpr float kMiddle = 0.2f;
  const TopOfTable top(table);
  if (top.row_lines < 2) return false;
  const TextRows& lines = top.row.ContentRows();
  if (lines.size() < 3 || lines[0].cross_extents.IsEmpty()) return false;
  const TableGridBand& first = lines[0];
  CJXQDFLR_FloatRange block = first.cross_extents.Extent();
  // With just three lines there is little to judge by, so the first must also stand over the
  // middle of the other two.
  if (lines.size() == 3 &&
      !Middle(block, kMiddle)
           .Intersects(
               Middle(lines[1].cross_extents.Extent().United(lines[2].cross_extents.Extent()), kMiddle))) {
    return false;
  }
  if (CountClearGaps(first.cross_extents, first.char_width) > 0) return false;
  const CJXQDFLR_RangeList words = WithoutGapsBelow(first.cross_extents, first.char_width / 2);
  // When the last line has text under a gap between the words, the words are more likely titles of
  // separate columns than one title.
  if (words.Count() >= 2 &&
      AnyGapMidpointCovered(words, lines.back().cross_extents, first.char_width, /*wide_only=*/true)) {
    return false;
  }
  const std::optional<CJXQ_WideString> text = CollectBandText(first);
  const bool is_label = text && IsAuditStatusText(*text);

  size_t count = 1;  // of lines that stand centred below each other
  for (; count < lines.size(); ++count) {
    const TableGridBand& line = lines[count];
    if (line.cross_extents.IsEmpty() || CountClearGaps(line.cross_extents, line.char_width) > 0 ||
        !Middle(block, kMiddle).Contains(line.cross_extents.Extent().Subrange(0.5f))) {
      break;
    }
    // The block grows with each line, so the next one is measured against all lines so far and not
    // just the first.
    block.Union(line.cross_extents.Extent());
  }
  const bool is_whole_row = count == lines.size();
  // A whole row needs a third row line, because the row below it is read as the body.
  if ((!is_whole_row && count > kMaxLines) || (is_whole_row && top.row_lines < 3)) return false;
  CJXQDFLR_RangeList body;
  if (is_whole_row) {
    const std::vector<int>& rows = top.whole.Lines(kRowLines);
    body = top.whole.Part(Axis::Y, {rows[1], rows[2]}).Content(Axis::X);
  } else {
    for (size_t i = count; i < lines.size(); ++i) body.AddAll(lines[i].cross_extents);
  }
  const std::optional<CharSize> size = top.row.Characters();
  if (body.IsEmpty() || !size) return false;
  const CJXQDFLR_RangeList columns = ColumnsUnderTitles(body, block, size->width);
  // No gap left means that the title covers a single column and is no header over several.
  if (CountClearGaps(columns, is_label ? size->width / 2 : size->width) == 0) return false;
  if (!is_whole_row) return CutHeader(table, top.row, count - 1, FillHeader::kNo);
  // The table changes here although false is returned, so callers can't take false to mean that it
  // is as before.
  table.MoveTop(top.rest.box().y);
  return false;  // what is left begins with the columns, so there is no more to cut
}

// Leaves out a first row in which just one cell has text, without changing the content or adding a
// line: only the box shrinks to the rows below.
bool DropTitleRow(BorderlessTable& table) {
  const TopOfTable top(table);
  if (top.row_lines < 3 || top.whole.Lines(kColumnLines).size() < 3 ||
      top.row.Lines(kColumnLines) != top.whole.Lines(kColumnLines)) {
    return false;
  }
  int filled = 0;
  for (const Area& cell : top.row.Columns()) {
    const TextRows& lines = cell.ContentRows();
    const auto is_divided = [](const TableGridBand& line) {
      return WithoutGapsBelow(line.cross_extents, line.char_width).Count() > 1;
    };
    // A cell cut into several rows, or a line with a gap wider than a character, suggests more
    // than a plain title, so the row stays.
    if (cell.Lines(kRowLines).size() != 2 || std::ranges::any_of(lines, is_divided)) return false;
    filled += !lines.empty();
  }
  if (filled != 1) return false;
  table.box = top.rest.box();
  return true;
}

}  // namespace layout
