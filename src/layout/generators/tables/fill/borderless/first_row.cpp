// The first row of a table without lines: see borderless_table.h.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_gaps.h"
#include "layout/basics/range_places.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/borderless/borderless_table.h"
#include "layout/generators/tables/fill/borderless/row_gaps.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_kinds.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/fill/text/row_numbers.h"

namespace layout {
namespace {

// Reads the first two row lines without a check, so callers make sure beforehand that there are
// two.
Area FirstRow(const Area& table) {
  const std::vector<int>& rows = table.Lines(kRowLines);
  return table.Part(Axis::Y, {rows[0], rows[1]});
}

CJXQDFLR_RangeList HeightsIn(const Area& area, const CJXQDFLR_Rect& part) {
  CJXQDFLR_RangeList heights;
  CollectExtentsInRect(area.lines(), area.content().ElementsIn(area.content().Rows()), part, Axis::Y,
                       heights);
  return heights;
}

// Nothing above the new line is divided into more rows.
void FinishAbove(BorderlessTable& table, int row) {
  table.fill.finished[kRowLines].Mark({table.box.y, row}, table.box.Columns());
}

// Between the lines of text around a gap, of which `heights` are the projection.
std::optional<int> AddRowInGap(BorderlessTable& table, const CJXQDFLR_Rect& strip,
                               const CJXQDFLR_RangeList& heights, const CJXQDFLR_FloatRange& gap) {
  // Ranges run up the page, so the piece at `index` is the text below the gap and the next one the
  // text above it.
  const int index = IndexOfGapHolding(heights, gap);
  if (index < 0) return std::nullopt;
  return AddRowBetween(table, strip, heights.At(index), heights.At(index + 1), "a gap ends the first row");
}

// The searches return a range without length when they find nothing, so their results can be
// passed in unchecked.
bool IsFreeGap(const BorderlessTable& table, const CJXQDFLR_FloatRange& gap) {
  return gap.HasLength() && !HasBorderRowAcross(table, gap);
}

// For a table of one cell whose words show no gap to divide it by: only the lines of text
// themselves can tell where a row ends. The heights of all of them are gathered because
// AddRowInGap needs the text on both sides of the gap, not just the gap.
void SplitSingleCell(BorderlessTable& table) {
  const Area whole = table.Whole();
  const TextRows& lines = whole.ContentRows();
  const CJXQDFLR_FloatRange gap = FindIndentedBandGap(lines);
  const std::optional<CJXQDFLR_Rect> page = whole.PageBox();
  if (!page || !IsFreeGap(table, gap)) return;
  CJXQDFLR_RangeList heights;
  for (const TableGridBand& line : lines) heights.AddAll(line.along_extents);
  if (const std::optional<int> row = AddRowInGap(table, *page, heights, gap)) FinishAbove(table, *row);
}

// The first column, and all others.
struct TwoParts {
  CJXQDFLR_Rect first, others;
};

// Cuts the row's box at `place`, or at the right side of the first column when there is none,
// which takes at least two columns. A row from 0 to 300 with a place of 120 gives 0 to 120 and 120
// to 300. Returns nothing when either part comes out invalid, so both can be used as they are.
std::optional<TwoParts> DivideFirstRow(const Area& row, std::optional<float> place) {
  const std::optional<CJXQDFLR_Rect> page = row.PageBox();
  if (!page) return std::nullopt;
  TwoParts parts{*page, *page};
  if (!place) {
    const std::vector<Area> columns = row.Columns();
    const std::optional<CJXQDFLR_Rect> first =
        columns.size() >= 2 ? columns[0].PageBox() : std::optional<CJXQDFLR_Rect>();
    if (!first) return std::nullopt;
    parts.first = *first;
    place = first->right;
  }
  parts.first.right = parts.others.left = *place;
  if (parts.first.IsInvalid() || parts.others.IsInvalid()) return std::nullopt;
  return parts;
}

// "1", "2", "3" below each other number the lines of a single cell.
bool IsNumberedList(const BorderlessTable& table, const CJXQDFLR_Rect& part) {
  const std::optional<PixelRect> pixels = table.fill.region().PixelBox(part);
  // Without pixels there is nothing to look at, and the answer that leaves the cell undivided is
  // given.
  if (!pixels) return true;
  const auto lines = CopyBandsAsTextBands(table.fill.At(*pixels).ContentRows());
  return lines && AreRowsDigitNumbered(*lines);
}

// ---- Notes

struct NoteCandidate {
  // Not owned: the areas from which the line was read have to stay alive as long as the candidate.
  const TableGridBand* line;
  size_t row;
};

// The line stands in gaps of the one above it.
bool FillsGapsOf(const TableGridBand& line, const TableGridBand& upper) {
  // Counts the gaps of the upper line before and after the lower one is laid over it. With
  // characters 10 wide, pieces at 0-40, 100-140 and 200-240 have two gaps; a note at 45-95 closes
  // the first and leaves one, so it fills a gap. A note at 105-135 lies under a piece and changes
  // nothing, and one at 300 adds a gap, so neither counts.
  CJXQDFLR_RangeList pieces = WithoutGapsBelow(upper.cross_extents, upper.char_width);
  const int before = pieces.GapCount();
  pieces.AddAll(line.cross_extents);
  pieces.MergeCloserThan(upper.char_width);
  return pieces.GapCount() < before;
}

}  // namespace

// Compares the heights of the text in the first column with those in all others, and puts a line
// where both are blank. Two searches are tried in order: the gap below the upper content, then a
// wide gap. Both work on the joint projection `all`, so a line cannot run through the text of
// either part.
void InferFirstRowSeparator(BorderlessTable& table) {
  const Area whole = table.Whole();
  const size_t row_lines = whole.Lines(kRowLines).size(), column_lines = whole.Lines(kColumnLines).size();
  if (row_lines < 2 || column_lines < 2) return;
  const Area first_row = FirstRow(whole);
  const std::optional<CharSize> size = first_row.Characters();
  if (!size || first_row.Lines(kColumnLines).size() != column_lines) return;

  const CJXQDFLR_RangeList words = first_row.Columns()[0].Content(Axis::X);
  std::optional<float> place;
  // The first gap that is wide enough divides the first column itself, and its centre then goes
  // before the column line in DivideFirstRow.
  for (const RangeGap& gap : Gaps(words)) {
    if (!place && gap.Padded(size->width) > size->width) place = gap.range.Center();
  }
  const bool is_single_cell = row_lines == 2 && column_lines == 2;
  if (is_single_cell && !place) return SplitSingleCell(table);
  const std::optional<TwoParts> parts = DivideFirstRow(first_row, place);
  if (!parts) return;
  const CJXQDFLR_RangeList first = HeightsIn(whole, parts->first), others = HeightsIn(whole, parts->others);
  if (first.IsEmpty() || others.IsEmpty()) return;
  CJXQDFLR_RangeList all = first;
  all.AddAll(others);
  // A single piece has no gap that could hold a line.
  if (all.Count() < 2) return;

  const CJXQDFLR_FloatRange below_header = FindRowGapBelowUpperContent(all, first, others, size->height);
  // Once this gap is free it settles the matter: the wide one is not tried even if no line could
  // be added here.
  if (IsFreeGap(table, below_header)) {
    if (const std::optional<int> row = AddRowInGap(table, parts->first, all, below_header))
      FinishAbove(table, *row);
    return;
  }
  // Stands between the two searches on purpose of order: a numbered cell can still be cut below
  // its header, but not at a mere wide gap.
  if (is_single_cell && IsNumberedList(table, parts->first)) return;
  const CJXQDFLR_FloatRange wide = FindWideUpperGap(all, first, size->height);
  if (!IsFreeGap(table, wide)) return;
  const std::optional<int> row = AddRowInGap(table, parts->first, all, wide);
  // Titles at two heights may still be two rows.
  constexpr float kSameLine = 0.8f;
  const float shared = first.Back().Intersection(others.Back()).Length();
  if (row && shared <= kSameLine * std::max(first.Back().Length(), others.Back().Length()))
    FinishAbove(table, *row);
}

// Finds lines in parentheses between two others, takes their elements out of the content and
// records the gaps above and below each as places for a row line. Either a single note in the
// middle of the table or one that fills gaps of the line above it qualifies.
void RecordBracketedNoteLines(BorderlessTable& table) {
  const Area whole = table.Whole();
  if (whole.Lines(kRowLines).size() < 2) return;
  const Area first_row = FirstRow(whole);
  const std::optional<CJXQDFLR_Rect> page = first_row.PageBox();
  if (!page) return;
  const CJXQDFLR_RangeList& content = first_row.Content(Axis::X);
  // The middle of the text is preferred to that of the box, which may have blank margins; the box
  // serves only when the row is empty.
  const float centre = (content.IsEmpty() ? page->Horizontal() : content.Extent()).Center();

  const std::vector<Area> rows = whole.Rows();
  std::vector<NoteCandidate> lines;
  for (size_t row = 0; row < rows.size(); ++row) {
    for (const TableGridBand& line : rows[row].ContentRows()) lines.push_back({&line, row});
  }
  const TableRegion& region = table.fill.region();
  const auto rows_between = [&](const CJXQDFLR_FloatRange& gap) {
    return region.PixelBox(CJXQDFLR_Rect::FromRanges(Axis::X, region.grid().rect.Horizontal(), gap));
  };
  // Notes are taken out of a copy that is put back after the loop, so the content stays as it was
  // while the lines are looked at.
  RowContent without_notes = table.fill.content;
  // The first and the last line are left out, since a note needs a neighbour on both sides.
  for (size_t i = 1; i + 1 < lines.size(); ++i) {
    const TableGridBand &upper = *lines[i - 1].line, &line = *lines[i].line, &lower = *lines[i + 1].line;
    // The neighbours may be at most two rows apart: rows 0, 1 and 2 pass, while 0, 1 and 3 have an
    // empty row in between and don't.
    if (lines[i + 1].row - lines[i - 1].row > 2 || !AreBandPiecesParenthesised(line)) continue;
    // "(EUR m)" in the middle goes for all columns; one below each title does not.
    const bool is_unit = AreBandPiecesMillionsNotes(line) &&
                         WithoutGapsBelow(line.cross_extents, line.char_width).Count() == 1 &&
                         line.cross_extents.Extent().ContainsValue(centre);
    if (!is_unit && !FillsGapsOf(line, upper)) continue;
    const CJXQDFLR_FloatRange above{line.extent.hi, upper.extent.lo}, below{lower.extent.hi, line.extent.lo};
    const std::optional<PixelRect> rows_above = rows_between(above), rows_below = rows_between(below);
    if (!rows_above || !rows_below) continue;
    without_notes = without_notes.Without(line.elements);
    // The two lists run in opposite orders: pixel rows count down from the top, so the gap above
    // comes first, while page ranges rise, so the gap below does.
    table.fill.lines.share.line_cuts[table.box.Columns()].push_back(
        {.rows = {rows_above->Rows(), rows_below->Rows()}, .page_rows = {below, above}});
  }
  table.fill.content = without_notes;
}

// Takes the widest line of the first row as the last line of group titles and puts a row line
// below it, provided that the lines underneath look like the columns of those groups. Every doubt
// leaves the row as it is.
void SplitFirstRowBelowWidestLine(BorderlessTable& table) {
  constexpr size_t kFewestLines = 3;
  constexpr float kMiddle = 0.1f;
  const Area whole = table.Whole();
  if (whole.Lines(kRowLines).size() < 3 || whole.Lines(kColumnLines).size() < 2) return;
  const Area first_row = FirstRow(whole);
  const TextRows& lines = first_row.ContentRows();
  if (lines.size() < kFewestLines) return;
  const auto widest = std::ranges::max_element(lines, {}, [](const TableGridBand& line) {
    return line.cross_extents.IsEmpty() ? 0 : line.cross_extents.Extent().Length();
  });
  if (widest->along_extents.Count() != 1) return;

  float size = 0;
  CJXQDFLR_RangeList upper, lower, heights;
  for (auto line = lines.begin(); line != lines.end(); ++line) {
    size = std::max(size, line->char_width);
    (line <= widest ? upper : lower).AddAll(line->cross_extents);
    heights.AddAll(line->along_extents);
  }
  // Lines that overlap in height melt into one piece of `heights`, which makes the count smaller;
  // no line could then be drawn cleanly between them.
  if (upper.IsEmpty() || lower.IsEmpty() || heights.Count() != std::ssize(lines)) return;

  // Each group of titles stands over the middle of its columns, or over none.
  const CJXQDFLR_RangeList groups = WithoutGapsBelow(upper, 2 * size);
  if (groups.Count() < 2) return;
  int free_groups = 0;
  for (int i = 0; i < groups.Count(); ++i) {
    const CJXQDFLR_FloatRange group = groups.At(i);
    // Groups were joined over gaps of less than two characters. One that still shows a clear gap
    // at a single character may be two titles, so the row is left alone.
    if (CountClearGaps(RangesMeeting(upper, group), size) > 0) return;
    if (RangesMeeting(lower, group).IsEmpty()) {
      ++free_groups;
      continue;
    }
    // What belongs to a group reaches neither of its neighbours: with groups at 100-150, 200-260
    // and 320-380, the middle one gets the pieces that begin after 150 and end before 320.
    CJXQDFLR_RangeList zone;
    for (const CJXQDFLR_FloatRange piece : lower) {
      if ((i == 0 || piece.lo > groups.At(i - 1).hi) &&
          (i + 1 == groups.Count() || piece.hi < groups.At(i + 1).lo))
        zone.InsertRange(piece);
    }
    // Without a clear gap there is only one column below, and a title over one column is no group
    // title.
    if (zone.IsEmpty() || CountClearGaps(zone, size) == 0 ||
        !Middle(group, kMiddle).Intersects(Middle(zone.Extent(), kMiddle))) {
      return;
    }
  }
  const std::optional<CJXQDFLR_Rect> page = first_row.PageBox();
  const auto next = widest + 1;
  // About half of the groups must have nothing below them: two of four, but one is enough of
  // three, as the division rounds down.
  if (!page || free_groups < groups.Count() / 2 || next == lines.end()) return;
  const std::optional<int> row =
      AddRowBetween(table, *page, next->extent, widest->extent, "the widest line ends the first row");
  if (row) FinishAbove(table, *row);
}

// Works on a header of exactly one row whose lines begin with words and go on with numbers. A line
// is drawn above the first number, and another below the last one if more text follows.
bool SplitHeaderRowByTextClass(Fill& fill, const Area& header) {
  const TextRows& lines = header.ContentRows();
  const std::optional<CJXQDFLR_Rect> page = header.PageBox();
  if (header.Lines(kRowLines).size() != 2 || header.Lines(kColumnLines).size() < 2 || lines.size() < 2 ||
      !page)
    return false;
  enum class Says : uint8_t { kWords, kNumbers, kOther };
  const auto what = [](const TableGridBand& line) {
    const std::optional<CJXQ_WideString> text = CollectBandText(line);
    if (text && IsMostlyAsciiAlphanumeric(*text)) return Says::kWords;
    return text && IsMostlyDigitsOrHan(*text) ? Says::kNumbers : Says::kOther;
  };
  const auto numbers =
      std::ranges::find_if(lines, [&](const auto& line) { return what(line) != Says::kWords; });
  // `numbers` is the first line that isn't words. It must not be the top line, as nothing would be
  // left above it, and a line of neither kind ends the attempt.
  if (numbers == lines.begin() || numbers == lines.end() || what(*numbers) != Says::kNumbers) return false;
  const auto rest =
      std::find_if(numbers, lines.end(), [&](const auto& line) { return what(line) != Says::kNumbers; });
  const auto add_above = [&](auto line) {
    const CJXQDFLR_IntRange columns = header.Span(Axis::X);
    const std::optional<float> y =
        AddSeparatorBetweenBands(fill, *page, columns, line->extent, std::prev(line)->extent);
    return y && AddLineAt(fill, kRowLines, *y, columns, "words stand above numbers").has_value();
  };
  // The lower line comes first, and when it can't be added the upper one isn't tried. If the
  // numbers reach the end of the row, only the upper one is needed.
  return (rest == lines.end() || (CollectBandText(*rest) && add_above(rest))) && add_above(numbers);
}

}  // namespace layout
