#include "layout/generators/tables/fill/fill_pass.h"

#include "base/numbers.h"
#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/borderless/borderless_table.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/row_rules.h"

namespace layout {
namespace {

constexpr int kLeastPart = 4;  // pixels: less has no room for a line of text between two lines

// From each of the first lines to the last one, for as many as `count`.
std::vector<CJXQDFLR_IntRange> PartsFrom(std::span<const int> lines, size_t first, int count) {
  std::vector<CJXQDFLR_IntRange> parts;
  for (size_t i = first; i + 1 < lines.size() && static_cast<int>(parts.size()) < count; ++i)
    parts.push_back({lines[i], lines.back()});
  return parts;
}

template <class Visit>
void ForEachPart(const Area& area, Axis axis, std::span<const CJXQDFLR_IntRange> parts, Visit visit) {
  for (const CJXQDFLR_IntRange& part : parts) {
    const CJXQDFLR_IntRange inside = part.Intersection(area.Span(axis));
    if (inside.HasLength() && inside.Length() >= kLeastPart) visit(area.Part(axis, inside));
  }
}

float Count(size_t count) { return static_cast<float>(count); }

// Every second column of the body, or more, has text that leaves a gap.
bool HasDividedColumns(const Area& body) {
  const std::vector<Area> columns = body.Columns();
  const auto divided =
      std::ranges::count_if(columns, [](const Area& column) { return !IsSingleColumnCell(column); });
  return static_cast<ptrdiff_t>(columns.size()) < 2 * divided;
}

// All lines are drawn from end to end but for those at the sides, and no row is much taller than the others.
// The part may leave out column lines of the table.
bool IsDrawnGrid(const Area& part) {
  const CJXQDFLR_BorderInfoData& lines = part.lines();
  const std::vector<int>&rows = part.Lines(kRowLines), &columns = part.Lines(kColumnLines);
  const RunMap &row_lengths = lines.Lengths(kRowLines), &column_lengths = lines.Lengths(kColumnLines);
  if (!IsFullGrid(lines, part.box()) || rows[1] - rows[0] > kLowHeader || rows.size() != row_lengths.size() ||
      columns.size() > column_lengths.size() + 2) {
    return false;
  }
  const int row_count = static_cast<int>(rows.size()) - 1;
  for (size_t i = 1; i < rows.size(); ++i) {
    if (2 * part.Height() < row_count * (rows[i] - rows[i - 1])) return false;
  }
  const CJXQDFLR_IntRange sides = part.Span(Axis::X);
  return std::ranges::all_of(columns, [&](int column) {
    return column_lengths.contains(column) ||
           (column == columns.front() && std::abs(column - sides.begin) <= 1) ||
           (column == columns.back() && std::abs(column - sides.end) <= 1);
  });
}

}  // namespace

int ChooseRowRerunCount(const Area& part, int count) {
  const std::vector<int>& rows = part.Lines(kRowLines);
  if (rows.size() < 3 || part.Lines(kColumnLines).size() < 2) return count;
  const RunMap& lengths = part.lines().Lengths(kRowLines);
  if (lengths.size() == 3 && rows[1] - rows[0] <= kLowHeader) {
    if (!lengths.contains(rows[0]) || !lengths.contains(rows[1]) || !lengths.contains(rows.back()))
      return count;
    return HasDividedColumns(part.Part(Axis::Y, {rows[1], rows.back()})) ? count : 1;
  }
  return IsDrawnGrid(part) ? 0 : count;
}

namespace {

enum class Ruled : bool { kNotAtAll, kInPart };

// The header of a table without rules is one row, unless its columns have the same lines.
void DivideHeaderRow(Fill& fill, const Area& part) {
  const std::vector<int>& rows = part.Lines(kRowLines);
  if (rows.size() < 3 || rows[0] != fill.fill_box.y) return;
  const Area header = part.Part(Axis::Y, {rows[0], rows[1]});
  if (DoStripsShareLines(header)) return;
  SplitHeaderRowByTextClass(fill, header);
  Finish(fill, kRowLines, header);
}

// Where only the body told the columns, the titles above stand in them too, if none crosses a line.
//
//              Year ended   Year ended
//                    2018         2019
//   Bolts             310          311
void LengthenColumnsIntoHeader(Fill& fill, const Area& part) {
  const std::vector<int>& rows = part.Lines(kRowLines);
  if (rows.size() < 3) return;
  const Area header = part.Part(Axis::Y, {rows[0], rows[1]}),
             body = part.Part(Axis::Y, {rows[1], rows.back()});
  const std::optional<CharSize> size = header.Characters();
  if (!size || header.Lines(kColumnLines).size() != 2 ||
      WithoutGapsBelow(header.Content(Axis::X), size->width).Count() < 2) {
    return;
  }
  std::map<int, float> places;
  for (const int column : body.Lines(kColumnLines)) {
    if (column == part.Span(Axis::X).begin || column == part.Span(Axis::X).end) continue;
    const std::optional<float> place = fill.lines.PagePosition(kColumnLines, column);
    if (!place || header.Content(Axis::X).FindContainingRange(CJXQDFLR_FloatRange::At(*place)) >= 0) return;
    places.emplace(column, *place);
  }
  for (const auto& [column, place] : places)
    AddLine(fill, kColumnLines, column, place, header.Span(Axis::Y),
            "the titles stand in columns of the body");
}

void FillGridOf(Fill& fill, const Area& part, Ruled ruled) {
  constexpr float kFirstLines = 0.2f;
  constexpr int kMaxRows = 3, kMaxColumns = 2;
  const auto count_lines = [&](Axis axis) { return fill.lines.Records(axis).size(); };
  const PerAxis<size_t> before{count_lines(Axis::X), count_lines(Axis::Y)};
  const auto has_new = [&](Axis axis) { return count_lines(axis) > before[axis]; };

  // The lines of a list that stands in a frame, below its title, are no rows: they have but one column.
  const auto fill_rows = [&](const Area& area) {
    if (fill.region().kind != TableKind::kRuled || fill.lines.Separators(kColumnLines).size() > 2)
      FillRows(fill, area);
  };

  fill.pass_top_row = fill.fill_box.y;
  DetectColumnSeparators(fill, part);
  const bool has_columns = has_new(kColumnLines);
  if (has_columns) SplitFirstColumn(fill, part);
  if (ruled == Ruled::kNotAtAll) DivideHeaderRow(fill, part);
  const bool whole = ruled == Ruled::kNotAtAll ||
                     (!AddRowRulingsFromFirstColumn(fill, part) && ShouldFillWholeTable(fill, part));
  if (whole) {
    fill_rows(part);
  } else {
    FillBesideRowHeaderColumn(fill, part);
  }

  const std::vector<int> rows = part.Lines(kRowLines);
  const int row_parts = std::min(base::CeilToInt(kFirstLines * Count(rows.size())) + 1, kMaxRows);
  std::vector<CJXQDFLR_IntRange> parts =
      PartsFrom(rows, has_new(kColumnLines) ? 0 : 1, ChooseRowRerunCount(part, row_parts));
  const TableKind kind = fill.region().kind;
  if (!has_new(kColumnLines) && rows.size() >= 2 && kind != TableKind::kHalfRuled &&
      kind != TableKind::kHalfShaded) {
    parts = {{rows[1], rows.back()}};
  }
  ForEachPart(part, Axis::Y, parts, [&](const Area& lower) {
    const Area alone = lower.box() == part.box() ? lower : lower.Alone();
    if (!alone.content().IsEmpty()) DetectColumnSeparators(fill, alone);
  });
  if (ruled == Ruled::kNotAtAll && !has_columns && has_new(kColumnLines))
    LengthenColumnsIntoHeader(fill, part);

  if (!whole) return;
  const std::vector<int> columns = part.Lines(kColumnLines);
  const int column_parts = std::min(base::FloorToInt(kFirstLines * Count(columns.size())) + 1, kMaxColumns);
  parts = PartsFrom(columns, has_new(kRowLines) ? 0 : 1, column_parts);
  ForEachPart(part, Axis::X, parts, fill_rows);
  if (column_parts + 1 < static_cast<int>(columns.size()))
    FillRecordedBands(fill, part, parts, {columns[column_parts], columns.back()});
}

}  // namespace

void FillGrid(Fill& fill, const Area& part) { FillGridOf(fill, part, Ruled::kInPart); }
void FillBorderlessGrid(Fill& fill, const Area& part) { FillGridOf(fill, part, Ruled::kNotAtAll); }

}  // namespace layout
