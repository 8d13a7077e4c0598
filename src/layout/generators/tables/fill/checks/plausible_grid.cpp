// Are the lines of a region those of a table?

#include "layout/generators/tables/fill/region_checks.h"

namespace layout {
namespace {

// A hatched drawing.
bool HasTooManyColumnLines(const CJXQDFLR_BorderInfoData& lines) {
  constexpr int kMost = 100;
  const int least = static_cast<int>(std::ceil(0.1f * static_cast<float>(lines.region().height())));
  return std::ranges::count_if(lines.GetLinePixelSet(kColumnLines), [&](const auto& line) {
           return line.second.IntExtent().Length() > least;
         }) > kMost;
}

// Ruled paper: many rows below a thin one, none with two lines of text, and most of them blank.
bool IsRuledPaper(const Area& table, const std::vector<int>& rows) {
  constexpr size_t kManyRows = 30, kManyColumns = 10;
  constexpr int kLow = 3;  // pixels
  if (rows.size() < kManyRows || rows[1] - rows[0] > kLowHeader) return false;
  const auto part = [&](int top, int bottom) { return table.Part(Axis::Y, {top, bottom}); };
  if (part(rows[1], table.Span(Axis::Y).end).Lines(kColumnLines).size() < kManyColumns) return false;
  size_t blank = 0;
  for (size_t i = 2; i < rows.size(); ++i) {
    if (rows[i] - rows[i - 1] <= kLow) continue;
    const int lines = part(rows[i - 1], rows[i]).Content(Axis::Y).Count();
    if (lines >= 2) return false;
    blank += lines == 0;
  }
  return 2 * blank > rows.size() - 2;
}

// Clearly more lines than its content needs. One line of text in each row and column is usual.
bool HasMoreLinesThanContent(const Area& table, const std::vector<int>& rows) {
  constexpr int kManyRows = 60, kManyColumns = 10;
  constexpr float kMost = 0.8f;
  const auto needs = [](int gaps, int lines) {
    return static_cast<float>(gaps) >= kMost * static_cast<float>(lines - 2);
  };
  int row_count = static_cast<int>(rows.size());  // double lines count once
  for (size_t i = 1; i < rows.size(); ++i) row_count -= rows[i] - rows[i - 1] == 1;
  const int column_count = static_cast<int>(table.Lines(kColumnLines).size());
  if (row_count > kManyRows && column_count > 2 && !needs(table.Content(Axis::Y).GapCount(), row_count))
    return true;
  return column_count > kManyColumns && row_count > 2 &&
         !needs(table.Content(Axis::X).GapCount(), column_count);
}

// Between a rule above and one below, short upright strokes all over the width.
bool HasScatteredStrokes(const Area& table) {
  const PixelRect& box = table.box();
  const CJXQDFLR_IntRange rows = box.Rows();
  const auto share = [&](float part) { return part * static_cast<float>(box.height); };
  const auto is_short = [&](const CJXQDFLR_IntRangeSet& runs) {
    const auto total = static_cast<float>(runs.TotalIntLength());
    if (runs.Count() == 1 && (total > share(0.95f) || (runs.At(0).begin <= 1 && total <= 14))) return false;
    const CJXQDFLR_IntRange extent = runs.IntExtent();
    return (extent.begin > rows.begin + 1 || extent.end < rows.end - 1) && total <= share(0.8f);
  };
  std::vector<int> strokes;
  for (const auto& [x, runs] : table.lines().GetLinePixelSet(kColumnLines)) {
    if (x - box.x > 1 && box.Columns().end - x > 1 && !runs.IsEmpty() && is_short(runs)) strokes.push_back(x);
  }
  return 2 * strokes.size() > table.lines().Separators(kColumnLines).size() &&
         2 * (strokes.back() - strokes.front()) > box.width;
}

}  // namespace

bool IsPlausibleRuledGrid(const Area& table) {
  const std::vector<int> rows = CollectSpanRulings(table.lines(), kRowLines, table.Span(Axis::X));
  return rows.size() >= 2 && !HasTooManyColumnLines(table.lines()) && !IsRuledPaper(table, rows) &&
         !HasMoreLinesThanContent(table, rows) && !(rows.size() == 2 && HasScatteredStrokes(table));
}

}  // namespace layout
