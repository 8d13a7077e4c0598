// How the columns of a half-ruled region change from row to row.

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Counts how many of the four outer sides are drawn, 0 to 4. Both axes need at least one line, or
// front and back have nothing to return.
int CountDrawnSides(const Area& table) {
  int drawn = 0;
  for (const Axis axis : base::kAxes) {
    const std::vector<int>& lines = table.Lines(axis);
    drawn += IsRulingLineDrawn(table, axis, lines.front()) + IsRulingLineDrawn(table, axis, lines.back());
  }
  return drawn;
}

// A single frame around sentences.
bool IsFramedProse(const Area& table) {
  // The region must have no other separators than the two lines of each axis, so a frame next to
  // other ruled cells is not alone.
  const bool is_alone = std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return table.Lines(axis).size() == 2 && table.lines().Separators(axis) == table.Lines(axis);
  });
  return is_alone && ManyBandsHaveCjkPunctuation(table.Text());
}

// Only the lower left corner is ruled, and the columns are the same from both ends.
bool IsMirrored(const Area& table, std::span<const size_t> columns) {
  // Records are those of the whole region: one row line at the bottom of the table and one column
  // line at its left, with nothing else ruled.
  const auto is_only = [&](Axis axis, int line) {
    const std::span<const RulingRecord> records = table.lines().Records(axis);
    return records.size() == 1 && records.front().position == line;
  };
  if (!is_only(kRowLines, table.Lines(kRowLines).back()) ||
      !is_only(kColumnLines, table.Lines(kColumnLines).front())) {
    return false;
  }
  // The half is rounded up, so of five rows the first three are compared. Each must have as many
  // column lines as the first row, and more than two.
  const auto half = columns.first((columns.size() + 1) / 2);
  return columns.front() > 2 &&
         std::ranges::all_of(half, [&](size_t count) { return count == columns.front(); });
}

// The content of a row, with its words joined.
struct RowBlocks {
  CJXQDFLR_RangeList blocks;
  // Width of the widest character in the row, the measure for its gaps and later for the alignment
  // of the rows.
  float character = 0;
};
std::optional<RowBlocks> FindTwoBlocks(const Area& row) {
  const TextRows& lines = row.ContentRows();
  if (lines.empty()) return std::nullopt;
  RowBlocks found{UniteExtents(lines)};
  for (const TableGridBand& line : lines) found.character = std::max(found.character, line.char_width);
  // Gaps narrower than two of the widest characters are taken as spaces between words. At a width
  // of 6, a gap of 11 closes and one of 13 stays.
  found.blocks.MergeCloserThan(2 * found.character);
  const int count = found.blocks.Count();
  // The last line must lie wholly within the first block, so only the lines above it can reach the
  // blocks to the right.
  return (count == 2 || count == 3) && found.blocks.Front().Contains(lines.back().cross_extents.Extent())
             ? std::optional(std::move(found))
             : std::nullopt;
}

}  // namespace

bool IsRulingLineDrawn(const Area& cell, Axis axis, int position) {
  const CJXQDFLR_BorderInfoData& lines = cell.lines();
  const LineRuns& drawn = lines.GetLinePixelSet(axis);
  const auto line = drawn.find(position);
  // A position can lack pixels, so the lookup is tested before its runs are read. The longest run
  // must be more than a quarter of the span: 26 of 100 pixels will do, 25 won't.
  return lines.Lengths(axis).contains(position) && line != drawn.end() &&
         cell.Span(axis).Length() < 4 * line->second.ExtremeIntLength(Extreme::kLargest);
}

bool HasVaryingRowStructure(const Area& table) {
  const std::vector<int> columns = table.Lines(kColumnLines);
  const std::vector<Area> rows = table.Rows();
  if (columns.size() < 2 || rows.empty()) return false;
  const int sides = CountDrawnSides(table);
  // At least three outer sides must be drawn. Two rows are never enough, and a single row passes
  // only as a frame around sentences.
  if (sides < 3 || rows.size() == 2) return false;
  if (rows.size() == 1) return IsFramedProse(table);

  std::vector<size_t> counts;
  std::set<size_t> varying;
  size_t changes = 0;
  bool has_divided_cell = false;
  for (size_t i = 0; i < rows.size(); ++i) {
    const std::vector<int>& here = rows[i].Lines(kColumnLines);
    counts.push_back(here.size());
    // Rows with all the columns of the table are the normal case, and add only to counts.
    if (here == columns) continue;
    has_divided_cell =
        has_divided_cell || (i > 0 && std::ranges::any_of(rows[i].Columns(), [](const Area& cell) {
                               // Three row lines are top, bottom and at least one between them, so
                               // the cell is divided. The first row is left out of this test.
                               return cell.Lines(kRowLines).size() >= 3;
                             }));
    varying.insert(here.size());
    // Counts runs of equal rows at their last row. Rows divided as A, A, B, all columns, A give
    // three changes, and twice three reaches the five rows.
    changes += i + 1 == rows.size() || rows[i + 1].Lines(kColumnLines) != here;
  }
  // The test for more than three rows comes first because the first three are then read by index.
  // They have no inner column lines, and the third is an empty strip.
  const bool is_title_on_top = sides == 4 && rows.size() > 3 && counts[0] == 2 && counts[1] == 2 &&
                               counts[2] == 2 && rows[2].IsEmpty() &&
                               DoesHeaderRowMatchBody(rows[0], rows[1]);
  if (is_title_on_top || IsMirrored(table, counts)) return false;
  // Two different counts of column lines are always needed. Beyond that, a full frame with a
  // divided cell is enough, or changes in at least half of the rows.
  return varying.size() >= 2 && ((sides == 4 && has_divided_cell) || 2 * changes >= rows.size());
}

// Accepts a single column whose sides have no measured length, between three to ten row lines that
// all have one. Each row must then show the same narrow block at the left and wide block at the
// right.
bool IsTwoBlockRowTable(const Area& table) {
  constexpr size_t kMaxLines = 10;
  const std::vector<int>&columns = table.Lines(kColumnLines), &lines = table.Lines(kRowLines);
  const auto is_measured = [&](Axis axis) {
    return [&, axis](int line) { return table.lines().Lengths(axis).contains(line); };
  };
  if (columns.size() != 2 || std::ranges::any_of(columns, is_measured(kColumnLines)) || lines.size() < 3 ||
      lines.size() > kMaxLines || !std::ranges::all_of(lines, is_measured(kRowLines))) {
    return false;
  }
  std::vector<CJXQDFLR_RangeList> rows;
  float character = 0;
  for (const Area& row : table.Rows()) {
    std::optional<RowBlocks> found = FindTwoBlocks(row);
    if (!found) return false;
    character = std::max(character, found->character);
    rows.push_back(std::move(found->blocks));
  }
  const CJXQDFLR_RangeList all = UnionOf(rows);
  // The first block may be at most half as wide as the second: 40 beside 80 passes, 50 beside 80
  // doesn't.
  if (all.Count() != 2 || all.At(0).Length() > 0.5f * all.At(1).Length()) return false;
  return std::ranges::all_of(rows, [&](CJXQDFLR_RangeList row) {
    // The second and third block count as one here. The row is a copy, so the merge leaves the
    // collected rows as they are.
    if (row.Count() == 3) row.MergeWithNext(1);
    return AreRangeListsAligned(all, row, character) && AreRangeListsAligned(row, all, character);
  });
}

}  // namespace layout
