// A first row with titles on two levels: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/lines/drawn_lines.h"

namespace layout {
namespace {

// Short lines that divide titles of a header, all over the same rows.
struct TitleDividers {
  CJXQDFLR_IntRange rows;
  std::map<int, float> columns;  // with their places on the page
};

// Nothing when they differ, or one would cut the content of the body.
std::optional<TitleDividers> FindTitleDividers(const Fill& fill, const Area& table,
                                               CJXQDFLR_IntRange header) {
  const CJXQDFLR_IntRange around{header.begin - 1, header.end + 1};
  TitleDividers dividers;
  for (const Area& column : table.Columns()) {
    const Area body = column.After(kRowLines, header.end);
    const CJXQDFLR_IntRange sides = column.Span(Axis::X);
    for (const DrawnLine& line : DrawnLinesBetween(fill.lines, kColumnLines, sides.begin, sides.end)) {
      bool divides = false;
      for (const CJXQDFLR_IntRange& run : line.runs) {
        if (!around.Contains(run)) continue;
        if (!dividers.rows.IsValid()) dividers.rows = run;
        if (run != dividers.rows) return std::nullopt;
        divides = true;
      }
      if (!divides) continue;
      const std::optional<float> place = DrawnPlace(fill.lines, kColumnLines, line.position);
      if (!place || !IsInGap(body.Content(Axis::X), *place)) return std::nullopt;
      dividers.columns.emplace(line.position, *place);
    }
  }
  return dividers.columns.empty() || !dividers.rows.HasLength() ? std::nullopt : std::optional(dividers);
}

}  // namespace

//  | Region |    2021    |
//  |        | Jan  | Jul |    The group and its titles are rows of their own, and the line between the titles
//  +--------+------+-----+    goes on in the body.
//  | North  |  12    15  |
void SplitSubdividedHeader(Fill& fill, const Area& table) {
  constexpr int kTall = 15;  // pixels
  const std::vector<int> rows = RowsBelowCaption(table);
  if (rows.size() < 3 || rows[1] - rows[0] < kTall) return;
  const CJXQDFLR_IntRange header{rows[0], rows[1]};
  if (HasJoinedRule(fill.lines, header)) return;
  const Area whole = table.Part(Axis::Y, {rows.front(), rows.back()}), titles = table.Part(Axis::Y, header),
             body = table.Part(Axis::Y, {rows[1], rows.back()});
  if (whole.Lines(kColumnLines).size() < 3 || body.Lines(kColumnLines) != titles.Lines(kColumnLines)) return;
  const std::optional<TitleDividers> dividers = FindTitleDividers(fill, whole, header);
  if (!dividers) return;

  const bool hang = std::abs(dividers->rows.begin - header.begin) <= 1;
  if (!hang && std::abs(dividers->rows.end - header.end) > 1) return;
  const int row = hang ? dividers->rows.end : dividers->rows.begin;
  const std::optional<float> place = DrawnPlace(fill.lines, kRowLines, row);
  if (!place) return;
  const CJXQDFLR_RangeList lines_of_text = titles.Content(Axis::Y), columns = whole.Content(Axis::X);
  if (IsInGap(lines_of_text, *place)) AddRow(fill, row, place, table.Span(Axis::X), "titles on two levels");
  if (hang) return;
  for (const auto& [column, x] : dividers->columns) {
    if (IsInGap(columns, x)) AddColumn(fill, column, x, whole.Span(Axis::Y), "a line between titles goes on");
  }
}

}  // namespace layout
