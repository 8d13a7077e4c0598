// A thin first row gets the columns of the second: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/lines/drawn_lines.h"

namespace layout {
namespace {

struct ThinHeader {
  ThinHeader(const Area& table, std::span<const int> rows)
      : whole(table.Part(Axis::Y, {rows.front(), rows.back()})),
        header(table.Part(Axis::Y, {rows[0], rows[1]})),
        body(table.Part(Axis::Y, {rows[1], rows.back()})) {}

  const Area whole, header, body;
};

// The position itself, or else the one before or after it.
std::optional<int> FindBeside(std::span<const int> positions, int position) {
  for (const int beside : {position, position - 1, position + 1}) {
    if (std::ranges::find(positions, beside) != positions.end()) return beside;
  }
  return std::nullopt;
}

//   |   +-------+   |    The only rule in the header ends where lines of the body do: they go on up to the
//  -+---+-------+---+-   top.
//   |   |       |   |
void ExtendBodyColumnsToRule(Fill& fill, const ThinHeader& parts) {
  const CJXQDFLR_IntRange rows = parts.header.Span(Axis::Y);
  const std::vector<DrawnLine> rules = DrawnLinesBetween(fill.lines, kRowLines, rows.begin, rows.end);
  if (rules.size() != 1 || rules.front().runs.Count() != 1) return;
  const std::vector<int> whole = parts.whole.Lines(kColumnLines), header = parts.header.Lines(kColumnLines),
                         body = parts.body.Lines(kColumnLines);
  if (header.size() != whole.size() || body.size() == header.size()) return;

  std::vector<int> columns;
  const CJXQDFLR_IntRange run = rules.front().runs.At(0);
  for (const int end : {run.begin, run.end}) {
    if (FindBeside(whole, end)) continue;
    const std::optional<int> column = FindBeside(body, end);
    if (FindBeside(header, end) || !column) return;
    columns.push_back(*column);
  }
  for (const int column : columns) {
    if (const auto place = DrawnPlace(fill.lines, kColumnLines, column))
      AddColumn(fill, column, place, rows, "a rule of the header ends at a column");
  }
}

// The row of pixels in the header at which the further columns of the body begin. Each column of the whole
// table must be divided by one of them.
std::optional<int> FindTopOfColumns(const Fill& fill, const ThinHeader& parts) {
  const std::vector<int>&whole = parts.whole.Lines(kColumnLines), &body = parts.body.Lines(kColumnLines);
  if (whole.size() < 3 || body.size() == whole.size()) return std::nullopt;
  std::vector<int> further;
  for (size_t i = 1; i < whole.size(); ++i) {
    const size_t before = further.size();
    std::ranges::copy_if(body, std::back_inserter(further),
                         [&](int column) { return column > whole[i - 1] && column < whole[i]; });
    if (further.size() == before) return std::nullopt;
  }
  if (further.size() < 2) return std::nullopt;

  const CJXQDFLR_IntRange header = parts.header.Span(Axis::Y);
  const int foot = parts.body.Span(Axis::Y).end;
  const LineRuns& columns = fill.lines.GetLinePixelSet(kColumnLines);
  std::map<int, int> tops;  // with the number of columns
  int count = 0;
  for (const int column : further) {
    const auto line = columns.find(column);
    if (line == columns.end()) continue;
    for (const CJXQDFLR_IntRange& run : line->second) {
      if (std::abs(run.end - foot) > 1 || run.begin - header.begin < 2 || header.end - run.begin < 2)
        continue;
      ++tops[run.begin];
      ++count;
    }
  }
  if (count != std::ssize(further) || tops.size() > 2 || std::ranges::any_of(tops, [&](const auto& top) {
        return fill.lines.IsSeparator(kRowLines, top.first);
      })) {
    return std::nullopt;
  }
  const auto first = tops.begin(), last = std::prev(tops.end());
  return first->second < last->second ? last->first : first->first;
}

}  // namespace

void CompleteThinHeaderBand(Fill& fill, const Area& table) {
  const std::vector<int> rows = RowsBelowCaption(table);
  if (rows.size() < 3 || rows[1] - rows[0] > kLowHeader) return;
  const ThinHeader parts(table, rows);
  ExtendBodyColumnsToRule(fill, parts);
  if (HasJoinedRule(fill.lines, parts.header.Span(Axis::Y))) return;
  const std::optional<int> top = FindTopOfColumns(fill, parts);
  const std::optional<float> place = top ? DrawnPlace(fill.lines, kRowLines, *top) : std::nullopt;
  if (place && IsInGap(parts.header.Content(Axis::Y), *place))
    AddRow(fill, *top, place, table.Span(Axis::X), "columns begin in the header");
}

}  // namespace layout
