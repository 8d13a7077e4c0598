// May a strip have further columns? Its rules tell; where they say nothing, its lines of text do.

#include <set>

#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/gaps/separator_agreement.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

// Decides whether more column lines may be sought in a strip. The row lines are collected first;
// with fewer than three of them, or with a whole_header in the fill, the answer is yes at once.
// When all of them are measured or outermost, the column lines of the rows are counted and
// compared, and the text is asked where the counts leave the matter open. Otherwise the text
// decides alone.
std::vector<int> RowLinesOf(const Fill& fill, const Area& strip) {
  const CJXQDFLR_IntRange rows = strip.Span(Axis::Y);
  std::vector<int> found = CollectSpanRulings(fill.lines, kRowLines, strip.Span(Axis::X));
  std::erase_if(found, [&](int row) { return row < rows.begin || row > rows.end; });
  return found;
}

// The outermost separators of the table pass without a measured length. There must be at least one
// separator, since front() and back() of an empty list are undefined.
bool IsMeasuredOrAtEdge(const CJXQDFLR_BorderInfoData& lines, int row) {
  const std::vector<int>& all = lines.Separators(kRowLines);
  return row == all.front() || row == all.back() || lines.Lengths(kRowLines).contains(row);
}

// Between the rows, rules are drawn under the same columns over and over:
//
//   -----------------
//    Miller      12
//    ------    ----
//    Smith        7
//    ------    ----
bool HasRepeatedPartialLines(const Fill& fill, const Area& strip, std::span<const int> rows) {
  const CJXQDFLR_IntRange columns = strip.Span(Axis::X), height = strip.Span(Axis::Y);
  CJXQDFLR_IntRangeSet common;
  int taken = 0;
  const LineRuns& drawn = fill.lines.GetLinePixelSet(kRowLines);
  for (auto line = drawn.lower_bound(height.begin); line != drawn.end() && line->first <= height.end;
       ++line) {
    const auto& [row, runs] = *line;
    // Lines in the first row and lines that already part rows neither count nor break the series.
    // The caller guarantees rows[0] and rows[1].
    if ((row >= rows[0] && row < rows[1]) || std::ranges::find(rows, row) != rows.end()) continue;
    if (runs.IsEmpty() || runs.Extent().begin < columns.begin - 1 || runs.Extent().end > columns.end + 1 ||
        (taken > 0 && !runs.Equals(common))) {
      break;
    }
    common = runs;
    ++taken;
  }
  // In a strip 100 wide, two equal lines with runs of 30 and 25 pass, as 110 > 100; runs of 25 and
  // 25 do not.
  return taken >= 2 && 2 * common.TotalLength() > columns.Length();
}

// Two kinds of rows, by the number of their columns.
bool DoTwoKindsOfRowsAllowColumns(std::span<const size_t> counts) {
  // {4, 4, 2} is allowed although its ends differ, because the rows above the last agree and the
  // last is undivided. {4, 2, 2} leaves the loop at its first row and is refused, as is {2, 4, 4},
  // by their ends.
  const bool ends_alike = counts.front() == counts.back();
  if (counts.back() != 2) return ends_alike;
  for (size_t i = 0; i + 1 < counts.size(); ++i) {
    if (counts[i] == 2 || (counts[i] != counts[i + 1] && i + 2 != counts.size())) return ends_alike;
  }
  return true;
}

bool HasShortRuleInside(const CJXQDFLR_BorderInfoData& lines, CJXQDFLR_IntRange rows, int width) {
  constexpr float kNearlyAll = 0.9f;
  return std::ranges::any_of(lines.Lengths(kRowLines), [&](const auto& line) {
    return line.first > rows.begin && line.first < rows.end &&
           static_cast<float>(line.second) < kNearlyAll * static_cast<float>(width);
  });
}

bool DoLinesOfTextNeedColumns(const Fill& fill, const Area& strip, std::span<const int> rows) {
  const float width = CharactersOf(strip).Gap();
  CJXQDFLR_RangeList all;
  std::vector<CJXQDFLR_RangeList> divided;
  for (size_t i = 1; i < rows.size(); ++i) {
    const CJXQDFLR_IntRange span{rows[i - 1], rows[i]};
    const CJXQDFLR_RangeList content = strip.Part(Axis::Y, span).Content(Axis::X);
    all.AddAll(content);
    // The text of such a row stays in `all`, but the row is not listed among the divided ones.
    if (HasShortRuleInside(fill.lines, span, strip.Width())) continue;
    CJXQDFLR_RangeList pieces = WithoutGapsBelow(content, width / 2);
    if (pieces.Count() >= 2) divided.push_back(std::move(pieces));
  }
  return ReconcileRowGapsWithSeparators(all, divided, width);
}

}  // namespace

bool StripNeedsColumnSplit(const Fill& fill, const Area& strip) {
  const std::vector<int> rows = RowLinesOf(fill, strip);
  if (rows.size() < 3 || fill.whole_header.HasLength()) return true;
  const auto ask_text = [&] { return DoLinesOfTextNeedColumns(fill, strip, rows); };
  if (!std::ranges::all_of(rows, [&](int row) { return IsMeasuredOrAtEdge(fill.lines, row); }))
    return ask_text();

  std::vector<size_t> counts;  // of column lines, by row
  std::set<int> columns;
  for (size_t i = 1; i < rows.size(); ++i) {
    const Area row = strip.Part(Axis::Y, {rows[i - 1], rows[i]});
    counts.push_back(row.Lines(kColumnLines).size());
    columns.insert(row.Lines(kColumnLines).begin(), row.Lines(kColumnLines).end());
  }
  // Some row must have all the column lines of the strip. Lines at {0, 50, 100} and {0, 70, 100}
  // make four places but three in each row, so the rows disagree and the answer is no.
  if (std::ranges::find(counts, columns.size()) == counts.end()) return false;

  const std::set<size_t> kinds(counts.begin(), counts.end());
  if (kinds.size() == 1)
    return (*kinds.begin() == 2 && HasRepeatedPartialLines(fill, strip, rows)) || ask_text();
  if (kinds.size() == 2) return DoTwoKindsOfRowsAllowColumns(counts);
  return MatchesAnyCellTest(fill.lines, strip.box(), {rows[0], rows[1]}) && ask_text();
}

}  // namespace layout
