#include "layout/generators/tables/fill/ruling_completion.h"

#include "layout/framework/verdicts.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/table_layout.h"
#include "layout/generators/tables/fill/text/row_numbers.h"

namespace layout {
namespace {

// Pixels, of half the size of the type each: a row that is no higher is the gap of a double line, or holds
// one line of text.

size_t CountColumnLines(const Fill& fill, CJXQDFLR_IntRange rows) {
  return CollectRulingPositionsInSpan(fill.lines, kColumnLines, rows).size();
}

// All rows of a full grid below the header are numbered: each may hold several.
bool FillNumberedGrid(Fill& fill, const Area& table) {
  const std::vector<int> rows = table.Lines(kRowLines), columns = table.Lines(kColumnLines);
  const Area labels = table.At({columns[0], rows[1], columns[1] - columns[0], rows.back() - rows[1]});
  const TextRows& lines = labels.Text();
  if (lines.size() < rows.size() || (!AreRowsDigitNumbered(lines) && !AreRowsLetterNumbered(lines)))
    return false;
  for (size_t i = 1; i < rows.size(); ++i) FillRows(fill, table.Part(Axis::Y, {rows[i - 1], rows[i]}));
  return true;
}

// Without a thin row at the foot that fewer column lines run through. Nothing when the rows above it differ.
std::optional<Area> WithoutThinFoot(const Fill& fill, const Area& part) {
  const std::vector<int>& rows = part.Lines(kRowLines);
  const int foot = rows[rows.size() - 2];
  if (rows.back() - foot > kOneLine) return part;
  const size_t above = CountColumnLines(fill, {rows.front(), foot}),
               below = CountColumnLines(fill, {foot, rows.back()});
  if (above < below) return std::nullopt;
  if (above == below) return part;
  for (size_t i = 1; i < rows.size(); ++i) {
    if (CountColumnLines(fill, {rows[i - 1], rows[i]}) == above) continue;
    if (i + 1 != rows.size()) return std::nullopt;
    return part.Before(kRowLines, foot);
  }
  return part;
}

// How many column lines there are, if every row has all of them, or as many as the table.
std::optional<size_t> CountCommonColumns(const std::vector<Area>& rows, size_t table_columns) {
  std::set<int> all;
  for (const Area& row : rows) all.insert(row.Lines(kColumnLines).begin(), row.Lines(kColumnLines).end());
  if (all.size() < 2 || rows.size() < 2 || std::ranges::any_of(rows, [&](const Area& row) {
        const size_t count = row.Lines(kColumnLines).size();
        return count != table_columns && count != all.size();
      })) {
    return std::nullopt;
  }
  return all.size();
}

// Texts run on over several lines in their cells: the first one has fewer lines than another, or one has a
// single line and another several. Then the lines of the other rows are no rows either.
bool HasWrappedCells(const Area& row) {
  const std::vector<Area> cells = row.Columns();
  std::vector<size_t> lines;
  for (const Area& cell : cells) {
    if (!cell.Text().empty()) lines.push_back(cell.Text().size());
  }
  if (lines.size() < 2 || cells.front().Text().empty()) return false;
  const auto [fewest, most] = std::ranges::minmax(lines);
  return lines.front() < most || (fewest == 1 && most > 1);
}

bool HasInnerRowLine(const Area& row) {
  return std::ranges::any_of(row.Columns(), [](const Area& cell) { return cell.Rows().size() > 1; });
}

// Rules may only part groups of rows.
bool SplitGroupsOfNumbers(Fill& fill, const Area& table) {
  const std::vector<Area> rows = table.Rows();
  return rows.size() > 1 && std::count_if(rows.begin() + 1, rows.end(), [&](const Area& row) {
                              return AddRowsBetweenNumbers(fill, row);
                            }) > 0;
}

}  // namespace

bool HasAddedLineInside(const Fill& fill, Axis axis, const PixelRect& box) {
  const CJXQDFLR_IntRange across = Along(box, Other(axis));
  return std::ranges::any_of(fill.lines.Records(axis), [across](const RulingRecord& record) {
    return record.position > across.begin && record.position < across.end;
  });
}

void SplitRowsOfRuledRegion(Fill& fill, const Area& table) {
  if (fill.lines.Separators(kRowLines).size() < 3 || fill.lines.Separators(kColumnLines).size() < 3 ||
      table.Columns().empty() || table.Rows().size() < 2) {
    return;
  }
  if (IsFullGrid(fill.lines, table.box())) {
    if (!IsPlausibleRuledGrid(table) || !AcceptTableBox(fill, table) || FillNumberedGrid(fill, table)) return;
  }
  const std::vector<int> columns = table.Lines(kColumnLines);
  Area part = table;
  if (columns.size() != 2 && table.Columns().front().IsEmpty()) part = table.After(kColumnLines, columns[1]);
  if (part.Rows().size() < 2) return;
  const std::optional<Area> without_foot = WithoutThinFoot(fill, part);
  if (!without_foot) return;
  part = *without_foot;
  const std::optional<size_t> common = CountCommonColumns(part.Rows(), columns.size());
  if (!common) return;
  const std::vector<int> rows = part.Lines(kRowLines);
  if (rows.size() >= 4 && rows[1] - rows[0] <= kOneLine &&
      CountColumnLines(fill, part.Span(Axis::Y)) <
          CountColumnLines(fill, {rows[1], part.Span(Axis::Y).end})) {
    part = part.Part(Axis::Y, {rows[1], rows.back()});
  }

  const std::vector<Area> strips = part.Rows();
  if (strips.size() < 2 || std::any_of(strips.begin() + 1, strips.end(), HasWrappedCells)) return;
  for (const Area& strip : strips) {
    if (strip.Height() <= 3 || strip.Lines(kColumnLines).size() != *common) continue;
    if (HasInnerRowLine(strip)) {
      if (&strip == &strips.front()) continue;
      return;
    }
    if (!AddRowRulingsFromFirstColumn(fill, strip)) InsertRowSeparatorsByTextLines(fill, strip, true);
  }
}

namespace {

// The columns of the double rule at the top are about equally wide, and go on through all rows; each tall row
// divides them further, and holds a row line in some cell.
bool IsDividedUnderHeader(const Area& table) {
  const std::vector<Area> rows = table.Rows();
  if (rows.size() < 2 || rows.front().Height() > kOneLine) return false;
  const std::vector<Area> titles = rows.front().Columns();
  const std::vector<int>& header = rows.front().Lines(kColumnLines);
  if (titles.size() < 2) return false;
  const float mean = static_cast<float>(table.Width()) / static_cast<float>(titles.size());
  const int narrowest = static_cast<int>(0.9f * mean), widest = static_cast<int>(1.1f * mean);
  if (std::ranges::any_of(
          titles, [&](const Area& title) { return title.Width() < narrowest || title.Width() > widest; })) {
    return false;
  }
  return std::all_of(rows.begin() + 1, rows.end(), [&](const Area& row) {
    const std::vector<int>& lines = row.Lines(kColumnLines);
    if (!std::ranges::includes(lines, header)) return false;
    if (row.Height() <= kOneLine) return true;
    if (lines.size() == header.size() || lines.size() < 2) return false;
    for (const Area& cell : row.Columns()) {
      if (cell.Lines(kRowLines).size() < 2) return false;
      if (cell.Lines(kRowLines).size() > 2) return true;
    }
    return false;
  });
}

// Neighbouring columns with as many row lines.
std::vector<Area> GroupHeaderColumns(const Area& table) {
  std::vector<Area> groups;
  size_t last_count = 0;
  for (const Area& title : table.Rows().front().Columns()) {
    const Area column = table.Part(Axis::X, title.Span(Axis::X));
    const size_t count = column.Lines(kRowLines).size();
    if (!groups.empty() && count == last_count) {
      groups.back() = table.Part(Axis::X, {groups.back().box().x, column.Span(Axis::X).end});
    } else {
      groups.push_back(column);
    }
    last_count = count;
  }
  return groups;
}

// The tall rows of a group, which all have the columns of one thin row above them. False when they do not.
bool CollectGroupRows(const Area& group, std::vector<Area>& found) {
  const std::vector<Area> rows = group.Rows();
  if (rows.size() < 2 || rows.front().Height() > kOneLine) return false;
  std::optional<std::vector<int>> pattern;
  for (size_t i = 1; i < rows.size(); ++i) {
    const Area& row = rows[i];
    const std::vector<int>& lines = row.Lines(kColumnLines);
    if (row.Height() <= kOneLine) continue;
    if (lines.size() <= 2) {
      if (!row.IsEmpty()) return false;
      continue;
    }
    for (size_t above = 0; above < i && !pattern; ++above) {
      if (rows[above].Height() > kOneLine) return false;
      if (rows[above].Lines(kColumnLines) == lines) pattern = lines;
    }
    if (pattern != lines) return false;
    found.push_back(row);
  }
  return true;
}

// No line divides its cells, and the text of the first one takes at least half of the height.
bool IsPlainFilledRow(const Fill& fill, const Area& row) {
  if (row.Lines(kRowLines).size() != 2 || !std::ranges::all_of(row.Columns(), [](const Area& cell) {
        return cell.Lines(kRowLines).size() == 2;
      })) {
    return false;
  }
  const Area first = row.Columns().front();
  const CJXQDFLR_FloatRange text = first.Content(Axis::Y).Extent();
  return text.IsValid() && 2 * text.Length() >= fill.region().PageBox(first.box()).Height();
}

}  // namespace

void SplitRowsUnderHeaderStrip(Fill& fill, const Area& table) {
  if (HasAddedLineInside(fill, kRowLines, table.box()) ||
      HasAddedLineInside(fill, kColumnLines, table.box()) || !IsDividedUnderHeader(table)) {
    return;
  }
  const std::vector<Area> groups = GroupHeaderColumns(table);
  std::vector<Area> rows;
  if (groups.size() < 2 ||
      !std::ranges::all_of(groups, [&](const Area& group) { return CollectGroupRows(group, rows); }) ||
      !std::ranges::all_of(rows, [&](const Area& row) { return IsPlainFilledRow(fill, row); })) {
    return;
  }
  for (const Area& row : rows) InsertRowSeparatorsByTextLines(fill, row, false);
}

namespace {

// Each of these starts GenerateRuledTable, which searches the whole table for rows and columns. Without them
// only the passes of CompleteRulings add lines. `--why` names the one that has answered.
constexpr Rule<bool(Fill&, const Area&)> kNeedsGeneralFill[] = {
    {"a header whose lines go no further", CompleteHeaderColumnRulings},
    {"rows line up across the columns",
     [](Fill& fill, const Area& table) { return HasAlignedColumnRows(fill, table); }},
    {"a frame of double lines", [](Fill&, const Area& table) { return IsDoubleLineFrame(table); }},
};

}  // namespace

bool CompleteRulings(Fill& fill) {
  if (HasPlainLargeCell(fill.lines) || !BuildElementRowMap(fill)) return false;
  NoteCaptionInTopRows(fill.lines);
  const Area table = fill.At(fill.lines.TableBox());
  CompleteThinHeaderBand(fill, table);
  ExtendColumnsBetweenTitles(fill, table);
  if (AnyOf(fill.region().context(), kNeedsGeneralFill, fill, table)) return true;
  if (table.Rows().size() == 1 && HasRowsOfNumbers(table)) {
    AddRowsBetweenLines(fill, table, table.Content(Axis::Y));
    return false;
  }
  if (SplitGroupsOfNumbers(fill, table)) return false;
  SplitRowsOfRuledRegion(fill, table);
  SplitRowsForInvoiceForm(fill, table);
  SplitInvoiceItemRows(fill, table);
  SplitRowsUnderHeaderStrip(fill, table);
  return false;
}

}  // namespace layout
