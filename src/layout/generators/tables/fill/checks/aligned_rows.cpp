// A table by rows that line up in all columns: a verdict of region_checks.h.

#include "base/text/unicode_classes.h"
#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

bool HaveRowsSameColumns(const Area& table) {
  const std::vector<Area> rows = table.Rows();
  return std::ranges::all_of(rows, [count = rows.front().Lines(kColumnLines).size()](const Area& row) {
    return row.Lines(kColumnLines).size() == count;
  });
}

Area BetweenLines(const Area& table, std::span<const int> rows) {
  return table.Part(Axis::Y, {rows.front(), rows.back()});
}

// In a table without column lines, rows at its ends may be a caption, a title or a note. Drops their lines.
// False when what is left is no table.
bool DropRowsWithoutColumns(const Fill& fill, const Area& table, std::vector<int>& rows) {
  constexpr float kWhole = 0.95f;
  const RunMap& lengths = fill.lines.Lengths(kRowLines);
  const int least = static_cast<int>(kWhole * static_cast<float>(table.Width()));
  for (const int row : rows) {
    const auto length = lengths.find(row);
    if (length != lengths.end() && length->second < least) return false;
  }
  const bool has_caption = fill.lines.has_caption;
  if (has_caption) rows.erase(rows.begin());
  const auto is_single = [&] { return IsSingleColumnCell(BetweenLines(table, rows)); };
  const auto is_title = [&] {
    return rows.size() >= 3 && rows[1] - rows[0] <= kLowHeader &&
           IsSingleColumnCell(BetweenLines(table, std::span(rows).first(2)));
  };
  if (is_single()) {
    // A title above the columns closes their gaps, and so does the label of a total below them.
    std::vector<int> below_title(rows.begin() + 1, rows.end());
    if (is_title() && !IsSingleColumnCell(BetweenLines(table, below_title))) {
      rows = std::move(below_title);
      return true;
    }
    const int last = rows.back() - rows[rows.size() - 2];
    if (!has_caption && last > kOneLine && last > rows[rows.size() - 2] - rows[rows.size() - 3]) return false;
    rows.pop_back();
    if (rows.size() < 2) return false;
    if (is_single()) {
      if (!is_title()) return false;
      rows.erase(rows.begin());
      return !is_single();
    }
    if (rows.size() < 3) return false;
  }
  const Area first = table.Part(Axis::Y, {rows[0], rows[1]});
  if (IsSingleColumnCell(first) || LacksSharedGapsWithSubCell(BetweenLines(table, rows), first)) {
    if (has_caption) return false;
    rows.erase(rows.begin());
  }
  return true;
}

// "62,25     €": the sign belongs to the number, however far it stands from it.
bool HasOnlySignsBehind(const Area& column, const RangeGap& gap) {
  const CJXQDFLR_FloatRange behind{gap.range.hi, std::numeric_limits<float>::max()};
  return std::ranges::none_of(column.Text(), [&](const TableGridBand& line) {
    const CJXQ_WideString text = GetBandTextInRange(line, behind);
    return std::ranges::any_of(text, [](char16_t c) {
      const base::MajorClass kind = base::MajorClassOf(c);
      return kind == base::MajorClass::Letter || kind == base::MajorClass::Number;
    });
  });
}

// Some column below a title with several words has a wide gap, or two that show.
bool HasWideGapBelowHeader(const Fill& fill, const Area& body, CJXQDFLR_IntRange header,
                           std::span<const int> columns) {
  constexpr int kWide = 10;  // pixels
  for (size_t i = 1; i < columns.size(); ++i) {
    const Area column = body.Part(Axis::X, {columns[i - 1], columns[i]}),
               title = column.Part(Axis::Y, header);
    if (column.Width() <= kWide && column.Width() < column.Height()) continue;
    // Two titles may stand closer than what a single line is trusted to show; then all lines must.
    const bool has_two_titles =
        title.Content(Axis::X).ExtremeGap(Extreme::kLargest) > fill.lines.section_pixel();
    if (IsSingleColumnCell(title) && (!has_two_titles || IsSingleColumnCell(column))) continue;
    const CJXQDFLR_RangeList content = column.Content(Axis::X);
    if (const std::optional<RangeGap> gap = Gaps(content).Widest(); gap && HasOnlySignsBehind(column, *gap))
      continue;
    if (content.ExtremeGap(Extreme::kLargest) > fill.lines.section_pixel() ||
        std::ranges::count_if(Gaps(content), [&](const RangeGap& gap) {
          return gap.Width() > fill.lines.region_pixel();
        }) > 1) {
      return true;
    }
  }
  return false;
}

// "École" and "prix" stand on one line, though one begins above the other and ends above it.
bool AreOneLine(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
  constexpr float kHalf = 0.5f;
  if (a.Count() != 1 || b.Count() != 1) return false;
  const CJXQDFLR_FloatRange one = a.Front(), other = b.Front();
  return one.Intersection(other).Length() > kHalf * std::max(one.Length(), other.Length());
}

// The lines of text of each column fall into those of every other one.
bool DoColumnsDivideAlike(const Fill& fill, const Area& row) {
  const std::vector<int> columns = CollectSpanRulings(fill.lines, kColumnLines, row.Span(Axis::Y));
  if (columns.size() == 2) return true;
  std::vector<CJXQDFLR_RangeList> lines;
  for (size_t i = 1; i < columns.size(); ++i) {
    CJXQDFLR_RangeList text = row.Part(Axis::X, {columns[i - 1], columns[i]}).Content(Axis::Y);
    if (!text.IsEmpty()) lines.push_back(std::move(text));
  }
  for (const CJXQDFLR_RangeList& one : lines) {
    if (!std::ranges::all_of(lines, [&](const CJXQDFLR_RangeList& other) {
          return IsDivisionCompatible(one, other) || AreOneLine(one, other);
        })) {
      return false;
    }
  }
  return true;
}

}  // namespace

Area WithoutTitleAcross(const Area& table) {
  const std::vector<Area> rows = table.Rows();
  if (rows.size() < 3 || rows[0].Lines(kColumnLines).size() != 2 || rows[1].Lines(kColumnLines).size() == 2)
    return table;
  return table.After(kRowLines, rows[1].box().y);
}

//  +------+-------+
//  | Name | Price |
//  +------+-------+   The body is one row of the grid, but its columns have the same lines of text.
//  | Bolt |    12 |
//  | Nut  |     7 |
//  +------+-------+
bool HasAlignedColumnRows(const Fill& fill, const Area& whole) {
  constexpr float kHighHeader = 0.125f;
  constexpr int kSeveralLines = 16;
  const Area table = WithoutTitleAcross(whole);
  std::vector<int> rows = table.Lines(kRowLines);
  if (rows.size() < 3 || !HaveRowsSameColumns(table)) return false;
  const bool has_columns = table.Rows().front().Lines(kColumnLines).size() != 2;
  if (!has_columns && !DropRowsWithoutColumns(fill, table, rows)) return false;
  if (rows.size() < 2) return false;
  const Area body = has_columns ? table : BetweenLines(table, rows);
  if (rows.size() == 2) return rows[0] - table.box().y <= kLowHeader && !IsSingleColumnCell(body);

  const CJXQDFLR_IntRange header{rows[0], rows[1]};
  if (header.Length() > kLowHeader &&
      static_cast<float>(header.Length()) > kHighHeader * static_cast<float>(table.Height())) {
    // Between a title and a total it is the body.
    return !has_columns && !IsSingleColumnCell(body.Part(Axis::Y, header));
  }
  const std::vector<int> titles = CollectRulingPositionsInSpan(fill.lines, kColumnLines, header);
  if (titles != CollectRulingPositionsInSpan(fill.lines, kColumnLines, {rows[1], rows.back()})) return false;

  const bool has_wide_gap = HasWideGapBelowHeader(fill, body, header, titles);
  bool has_several_lines = false;
  for (size_t i = 2; i < rows.size(); ++i) {
    const Area row = body.Part(Axis::Y, {rows[i - 1], rows[i]});
    if (!has_wide_gap && !HasRowsOfNumbers(row) &&
        (row.Height() <= kSeveralLines || !(IsFirstColumnNumbered(row) || DoStripsShareLines(row)))) {
      continue;
    }
    has_several_lines = true;
    if (!DoColumnsDivideAlike(fill, row)) return false;
  }
  return has_several_lines;
}

}  // namespace layout
