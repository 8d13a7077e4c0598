// A box comes apart at rows that have other columns than the rest, or none.

#include "layout/elements/layers/key_bitmap.h"
#include "layout/generators/tables/fill/boxes/box_parts.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/cell_content.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

// ---- Rows that stand apart

// Nothing divides the box but the line below its header.
bool IsHeaderAndBody(const Fill& fill, const PixelRect& box, std::span<const int> rows) {
  // Three lines make two rows, and with any other number the box is not of this form.
  if (rows.size() != 3) return false;
  // A first row at the very top of the table has to pass the cell test. Below a caption it is
  // enough that the row is no higher than one line of text.
  if (rows[0] == fill.fill_box.y && MatchesAnyCellTest(fill.lines, box, {rows[0], rows[1]})) return true;
  return fill.lines.has_caption && rows[1] - rows[0] <= kOneLine;
}

// Blank rows at the top, and all rows to whose columns the rest does not hold.
Boxes SelectRowsApart(const Area& cell) {
  Boxes selected;
  const PartColumns columns(cell);
  bool is_blank_so_far = true;
  for (const Area& row : cell.Rows()) {
    // A row that reaches beyond the cell is not selected and also ends the run of blank rows, so
    // blank rows further down are not taken as blank ones at the top.
    if (!cell.box().Contains(row.box())) {
      is_blank_so_far = false;
      continue;
    }
    is_blank_so_far = is_blank_so_far && row.IsEmpty();
    if (is_blank_so_far || columns.EndIn(row)) selected.push_back(row.box());
  }
  return selected;
}

// The rows must come from the top. In a cell from 0 to 100, a row at 20 to 30 gives 0 to 20, 20 to
// 30 and 30 to 100. Without rows the cell comes back as one piece.
Boxes CutAtRows(const PixelRect& cell, const Boxes& rows) {
  Boxes pieces;
  int top = cell.y;
  for (const PixelRect& row : rows) {
    AppendIfAny(pieces, RowsOf(cell, {top, row.y}));
    pieces.push_back(row);
    top = row.y + row.height;
  }
  AppendIfAny(pieces, RowsOf(cell, {top, cell.y + cell.height}));
  return pieces;
}

// ---- Columns that hang from the top

// Where all lines end that begin at the top of the box and do not reach its bottom. Nothing when they end at
// different rows, or when a line anywhere in the table is broken.
std::optional<int> FindEndOfHangingLines(const Fill& fill, const PixelRect& box) {
  std::optional<int> end;
  for (const auto& [x, runs] : fill.lines.GetLinePixelSet(kColumnLines)) {
    // The sides of the box are no hanging columns, and they may be a pixel off.
    if (std::abs(x - box.x) <= 1 || std::abs(x - box.x - box.width) <= 1) continue;
    if (runs.Count() != 1) return std::nullopt;
    const CJXQDFLR_IntRange run = runs.At(0);
    // Lines that begin elsewhere or reach the bottom have no say. In a box from 0 to 200, two
    // lines that end at 80 give 80, while ends at 80 and 120 give nothing.
    if (run.begin != box.y || run.end >= box.y + box.height) continue;
    if (end && *end != run.end) return std::nullopt;
    end = run.end;
  }
  return end;
}

bool HasOpenSidesAndDrawnColumns(const Fill& fill, const Area& cell) {
  const RunMap& drawn = fill.lines.Lengths(kColumnLines);
  const CJXQDFLR_IntRange sides = cell.Span(Axis::X);
  // A drawn line at either side means a closed frame, and then columns that end early are no sign
  // of a second part.
  if (drawn.empty() || drawn.contains(sides.begin) || drawn.contains(sides.end)) return false;
  const std::vector<int>& columns = cell.Lines(kColumnLines);
  // Lines inside must be drawn, as one that was merely inferred from text says nothing about where
  // the columns end. Those within a pixel of a side are let through.
  return columns.size() >= 2 && std::ranges::all_of(columns, [&](int x) {
           return std::abs(x - sides.begin) <= 1 || std::abs(x - sides.end) <= 1 || drawn.contains(x);
         });
}

// ---- Even rows below a header

// From the first to the last row of the picture, and nearly all of them drawn. Long lines at the sides make
// it another kind of table.
bool IsRuledFromTopToBottom(const Fill& fill) {
  constexpr float kNearlyAll = 0.95f;
  constexpr size_t kLeastRules = 4, kNotDrawn = 2;
  const RunMap& rows = fill.lines.Lengths(kRowLines);
  const RunMap& columns = fill.lines.Lengths(kColumnLines);
  const int width = fill.region().width(), height = fill.region().height();
  // The count comes first, since the later tests read the first and last entry and need a map that
  // is not empty. With ten drawn rows there may be up to twelve row lines, the outer ones within
  // two pixels of the edges.
  if (rows.size() < kLeastRules || fill.lines.Separators(kRowLines).size() > rows.size() + kNotDrawn ||
      rows.begin()->first > 2 || std::abs(height - rows.rbegin()->first) > 2) {
    return false;
  }
  if (columns.empty()) return true;
  const auto is_long = [height](int length) {
    return static_cast<float>(length) > kNearlyAll * static_cast<float>(height);
  };
  const auto first = columns.begin(), last = std::prev(columns.end());
  // One long line at the left or right edge is enough to refuse. Short lines there, and long ones
  // further in, do no harm.
  return !(first->first < 2 && is_long(first->second)) &&
         !(std::abs(width - last->first) <= 1 && is_long(last->second));
}

bool IsDrawnFromSideToSide(const Fill& fill, int row) {
  constexpr float kNearlyAll = 0.95f;
  const CJXQDFLR_IntRangeSet runs = fill.region().picture().Runs<IsRulePixel>(Axis::X, row);
  // A single run is asked for, so a dashed or broken line fails however long it is. In a region
  // 600 wide it must cover at least 570.
  return runs.Count() == 1 &&
         static_cast<float>(runs.TotalLength()) >= kNearlyAll * static_cast<float>(fill.region().width());
}

// A thin row, then a tall one with many lines of text, then rows of much the same height.
bool AreRowsEvenBelowHeader(std::span<const Area> rows) {
  constexpr size_t kFewLines = 2, kManyLines = 8;
  if (rows.size() < 3) return false;
  const int first = rows[0].Height(), second = rows[1].Height(), third = rows[2].Height();
  // With a first row of 10 and a third of 20, the second must be at least 80 high. The third may
  // be at most four times as high as the first, here 40.
  if (first > kOneLine || second < 8 * first || second < 4 * third || 4 * first < third ||
      rows[0].Text().size() > kFewLines || rows[1].Text().size() < kManyLines) {
    return false;
  }
  int64_t sum = 0;
  for (const Area& row : rows.subspan(2)) sum += row.Height();
  const int64_t expected = int64_t{third} * static_cast<int64_t>(rows.size() - 2);
  // The mean height must lie between two thirds and one and a half times that of the third row.
  // For a third row of 30 that is 20 to 45. Whole numbers avoid rounding.
  return 3 * expected >= 2 * sum && 3 * sum >= 2 * expected;
}

}  // namespace

// First cuts wherever a row stands apart, then joins neighbours that belong together after all.
// The cutting may therefore be too eager, since JoinNeighbours has the last word.
Boxes SplitCellAtRuledBands(Fill& fill, const PixelRect& box) {
  const Area cell = fill.At(box);
  const std::vector<int>& rows = cell.Lines(kRowLines);
  if (rows.size() < 3 || IsHeaderAndBody(fill, box, rows) || HasClearColumnGapAcrossRows(cell)) return {box};
  return JoinNeighbours(fill, CutAtRows(box, SelectRowsApart(cell)),
                        [&](const Area& upper, const Area& lower, const Area& both) {
                          // A blank piece is not joined to what follows, or the blank rows cut off
                          // at the top would come back.
                          if (upper.IsEmpty()) return false;
                          if (HasWideContentGap(lower)) {
                            // The columns are taken from both pieces together. They are joined
                            // when there is a wide gap and no column ends in either of them.
                            const PartColumns columns(both);
                            if (columns.HaveWideGap() && !columns.EndIn(upper) && !columns.EndIn(lower))
                              return true;
                          }
                          return IsHeaderOf(fill, upper, lower);
                        });
}

// Cuts the box where its drawn columns stop short of the bottom, provided that the rows below
// really have other columns.
Boxes SplitCellBelowHangingColumns(Fill& fill, const PixelRect& box) {
  const Area cell = fill.At(box);
  if (!HasOpenSidesAndDrawnColumns(fill, cell)) return {box};
  const std::optional<int> end = FindEndOfHangingLines(fill, box);
  const std::vector<int>& rows = cell.Lines(kRowLines);
  if (!end || rows.size() == 2) return {box};
  // The end of a column line may be one pixel off the row line it meets. A match with the first
  // row line is refused next, as nothing would be above the cut.
  const auto cut = std::ranges::find_if(rows, [&](int row) { return std::abs(*end - row) < 2; });
  if (cut == rows.end() || cut == rows.begin()) return {box};

  const Area upper = cell.Before(kRowLines, *cut), lower = cell.After(kRowLines, *cut);
  const bool is_first_row = cut == rows.begin() + 1;
  // One row above a part without inner columns is more likely a header over text, so this stays
  // whole.
  if (is_first_row && lower.Lines(kColumnLines).size() == 2) return {box};
  const auto ends_above = [&](int top, int bottom) {
    return AreColumnGapsDiscontinued(cell.Part(Axis::Y, {top, bottom}), lower);
  };
  // The part below is compared with the first row if there is a caption, with the row just above
  // the cut, and with everything above it. One break in the columns is enough.
  const bool have_other_columns = (fill.lines.has_caption && ends_above(rows[0], rows[1])) ||
                                  ends_above(*(cut - 1), *cut) || AreColumnGapsDiscontinued(upper, lower);
  return have_other_columns ? Boxes{upper.box(), lower.box()} : Boxes{box};
}

// Judges the table by all of its row lines, not just those of the box. If it cuts, the header gets
// the first two rows, the thin and the tall one, and the body gets the rest.
Boxes SplitHeaderFromUniformRows(Fill& fill, const PixelRect& box) {
  if (!IsRuledFromTopToBottom(fill)) return {box};
  const std::vector<int>& lines = fill.lines.Separators(kRowLines);
  if (!std::ranges::all_of(lines, [&](int row) { return IsDrawnFromSideToSide(fill, row); })) return {box};

  // The height is zero because RowsOf puts in the rows for each part, and only the columns are
  // used.
  const PixelRect table{0, 0, fill.lines.Separators(kColumnLines).back(), 0};
  std::vector<Area> rows;
  for (size_t i = 1; i < lines.size(); ++i) rows.push_back(fill.At(RowsOf(table, {lines[i - 1], lines[i]})));
  if (!AreRowsEvenBelowHeader(rows)) return {box};

  // The check above has asked for at least three rows, so there are four lines or more and the
  // third one exists.
  const PixelRect header = RowsOf(table, {lines[0], lines[2]}),
                  body = RowsOf(table, {lines[2], lines.back()});
  const auto count_gaps = [&](const PixelRect& part) {
    return WithoutGapsBelow(fill.At(part).Content(Axis::X), fill.lines.section_pixel()).GapCount();
  };
  // The header must have at least half as many gaps again as the body. Three against two is
  // enough, as 6 is not below 6, but two against two is not.
  return 2 * count_gaps(header) >= 3 * count_gaps(body) ? Boxes{header, body} : Boxes{box};
}

}  // namespace layout
