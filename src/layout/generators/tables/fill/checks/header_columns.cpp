// The columns that only the rules of a header show: a verdict of region_checks.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

bool IsAtRow(int a, int b) { return std::abs(a - b) < 2; }

// Rules that are no lines of the table, but drawn in it. Nothing when they contradict it.
std::optional<CJXQDFLR_IntRangeSet> FindStrayRules(const Fill& fill, const Area& table,
                                                   std::span<const int> rows) {
  constexpr int kTallTable = 56;  // pixels
  const int highest = table.Height() < kTallTable ? table.Height() / 2 : kTallTable / 2;
  const bool is_ruled = fill.region().kind == TableKind::kRuled;
  CJXQDFLR_IntRangeSet strays;
  for (const auto& [row, runs] : fill.lines.GetLinePixelSet(kRowLines)) {
    if (std::ranges::binary_search(rows, row)) continue;
    if (rows[1] - rows[0] > highest && row >= rows[0] && row < rows[1]) return std::nullopt;
    if (is_ruled && row >= rows[1] && row < rows.back() && runs.Count() > 1) return std::nullopt;
    strays.AddAll(runs);
  }
  return strays;
}

// All columns reach down to the foot of the table, and begin in the header: they are complete.
bool AreColumnsComplete(const Fill& fill, const Area& table, std::span<const int> rows,
                        const CJXQDFLR_IntRangeSet& strays) {
  const LineRuns& columns = fill.lines.GetLinePixelSet(kColumnLines);
  const CJXQDFLR_IntRange sides = table.Span(Axis::X);
  const int foot = table.Span(Axis::Y).end;
  size_t reach_down = 0, reach_through = 0;
  bool is_crossed = false;
  for (const auto& [column, runs] : columns) {
    if (column == sides.begin || IsAtRow(column, sides.end)) {
      ++reach_down;
      ++reach_through;
    } else if (runs.Count() == 1 && IsAtRow(runs.At(0).end, foot)) {
      const int top = runs.At(0).begin;
      reach_down += rows[1] - top > 1;
      if (top >= 2) continue;
      ++reach_through;
      is_crossed = is_crossed || strays.ContainsRange(CJXQDFLR_IntRange::At(column));
    }
  }
  const int header = rows[1] - rows[0];
  const bool has_thin_header =
      !is_crossed && rows.size() == 3 && header <= kLowHeader && rows[2] - rows[1] > 4 * header;
  return reach_down == columns.size() && reach_down > 2 && (reach_down != reach_through || has_thin_header);
}

// Lines that divide the header and stop there, with their places on the page. Nothing when the content below
// stands in the way of one. In a ruled table all lines are drawn: one that is drawn below the header as well
// is only interrupted by cells that span columns.
std::optional<std::map<int, float>> FindHeaderOnlyColumns(const Fill& fill, const Area& table,
                                                          CJXQDFLR_IntRange header) {
  constexpr float kPoint = 1e-6f;
  const CJXQDFLR_IntRange sides = table.Span(Axis::X);
  const int foot = table.Span(Axis::Y).end;
  const bool is_ruled = fill.region().kind == TableKind::kRuled;
  const CJXQDFLR_RangeList content = table.After(kRowLines, header.end).Content(Axis::X);
  std::map<int, float> found;
  for (const auto& [column, runs] : fill.lines.GetLinePixelSet(kColumnLines)) {
    if (column <= sides.begin || column >= sides.end) continue;
    if (is_ruled && !runs.IsEmpty() && runs.Back().end > header.end + 1) continue;
    const bool ends_in_header = std::ranges::any_of(runs, [&](const CJXQDFLR_IntRange& run) {
      return IsAtRow(run.end, header.end) || (std::abs(run.end - foot) > 2 && run.Contains(header));
    });
    if (!ends_in_header) continue;
    const auto page = fill.lines.GetCellEdgeValues({column, header.end, 1, 1});
    if (!page || content.Count() < 2) return std::nullopt;
    const float place = page->left;
    const CJXQDFLR_FloatRange extent = content.Extent();
    if (place >= extent.lo && place <= extent.hi && content.FindContainingGap({place, place + kPoint}) < 0)
      return std::nullopt;
    found.emplace(column, place);
  }
  return found.empty() ? std::nullopt : std::optional(std::move(found));
}

// The lines of the body, which reach its foot and begin at the header or above it.
std::vector<int> FindBodyColumns(const Fill& fill, CJXQDFLR_IntRange body) {
  std::vector<int> columns;
  for (const auto& [column, runs] : fill.lines.GetLinePixelSet(kColumnLines)) {
    const CJXQDFLR_IntRange run = runs.Back();
    if (!runs.IsEmpty() && body.end - run.end < 2 &&
        (IsAtRow(run.begin, body.begin) || run.begin < body.begin))
      columns.push_back(column);
  }
  return columns;
}

// The rows of a column of the body in which a line of the header is missing, though text leaves room for it.
// Where other lines divide the row, only the cell that it would cut counts: it may span columns.
CJXQDFLR_IntRangeSet RowsWithoutLine(const Area& column, int line) {
  CJXQDFLR_IntRangeSet rows;
  for (const Area& row : column.Rows()) {
    if (row.IsEmpty() || IsSingleColumnCell(row)) continue;
    const std::vector<int>& lines = row.Lines(kColumnLines);
    const auto next = std::ranges::lower_bound(lines, line - 1);
    if (next != lines.end() && next != lines.begin() && std::next(next) != lines.end() &&
        IsAtRow(*next, line))
      continue;
    const bool is_cut = lines.size() <= 2 || next == lines.begin() || next == lines.end();
    if (is_cut || !IsSingleColumnCell(row.Part(Axis::X, {*std::prev(next), *next})))
      rows.Insert(row.Span(Axis::Y));
  }
  return rows;
}

}  // namespace

//  | a  |  b  |  c  |
//  +----+-----+-----+
//  |    1     2     |    The lines of the header go on in the body where its text leaves room.
bool CompleteHeaderColumnRulings(Fill& fill, const Area& table) {
  std::vector<int> rows = CollectSpanRulings(fill.lines, kRowLines, table.Span(Axis::X));
  const CJXQDFLR_IntRange height = table.Span(Axis::Y);
  std::erase_if(rows, [&](int row) { return row < height.begin || row > height.end; });
  if (rows.size() < 3) return false;
  const std::optional<CJXQDFLR_IntRangeSet> strays = FindStrayRules(fill, table, rows);
  if (!strays) return false;
  if (AreColumnsComplete(fill, table, rows, *strays)) return true;

  const std::vector<int> whole = CollectRulingPositionsInSpan(fill.lines, kColumnLines, height);
  if (whole.size() >= 4) {
    const Area first = table.Part(Axis::X, {whole[0], whole[1]});
    if (first.Lines(kRowLines) != rows && first.IsEmpty()) return false;
  }
  const auto header = MatchesAnyCellTest(fill.lines, table.box(), {rows[0], rows[1]});
  if (!header) return false;
  const auto header_lines = FindHeaderOnlyColumns(fill, table, *header);
  const CJXQDFLR_IntRange body{header->end, height.end};
  const std::vector<int> columns = FindBodyColumns(fill, body);
  if (!header_lines || columns.size() < 2) return false;

  struct MissingLine {
    int column;
    float place;
    CJXQDFLR_IntRangeSet rows;
  };
  std::vector<MissingLine> missing;
  for (size_t i = 1; i < columns.size(); ++i) {
    const Area column = table.At({columns[i - 1], body.begin, columns[i] - columns[i - 1], body.Length()});
    for (auto line = header_lines->upper_bound(columns[i - 1]);
         line != header_lines->end() && line->first < columns[i]; ++line) {
      missing.push_back({line->first, line->second, RowsWithoutLine(column, line->first)});
    }
  }
  for (const MissingLine& line : missing) {
    for (const CJXQDFLR_IntRange& span : line.rows)
      AddColumn(fill, line.column, line.place, span, "a line of the header goes on");
  }
  return true;
}

}  // namespace layout
