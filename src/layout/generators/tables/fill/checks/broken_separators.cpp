// The lines of a region beside its content.

#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/captions.h"
#include "layout/generators/tables/fill/text/row_numbers.h"

namespace layout {
namespace {

// In each row one stretch, over at least two thirds of its height.
bool IsDrawnInEachRow(const Stroke& line, std::span<const Area> rows) {
  // Runs and rows are paired by index below, so their counts must be equal: with more runs than
  // rows the loop would read past the last row, with fewer some rows would go untested.
  if (line.runs.Count() != std::ssize(rows)) return false;
  for (int i = 0; i < line.runs.Count(); ++i) {
    const CJXQDFLR_IntRange run = line.runs.At(i), row = rows[i].Span(Axis::Y);
    // In whole pixels, a row 30 high needs a run of at least 20, since 3 * 20 is not below 2 * 30.
    // A run that sticks out of its row fails at any length.
    if (!row.Contains(run) || 3 * run.Length() < 2 * row.Length()) return false;
  }
  return true;
}

}  // namespace

bool IsSingleBlockCaptionBand(const TableGridBand& line) {
  // Gaps narrower than two character gaps are closed first, so the words of one phrase become one
  // block. A line without text gives no block and fails.
  const float gap = CharSize{line.char_width, line.char_height}.Gap();
  return WithoutGapsBelow(line.cross_extents, 2 * gap).Count() == 1 && IsTableCaptionBand({&line, 1});
}

bool AreColumnLinesInContentGaps(const Area& table) {
  const std::vector<Area> rows = table.Rows();
  // Each row may have just two column lines, so no row is divided yet.
  if (rows.size() < 2 || IsTableCaptionRow(table) ||
      !std::ranges::all_of(rows, [](const Area& row) { return row.Lines(kColumnLines).size() == 2; })) {
    return false;
  }
  const CJXQDFLR_BorderInfoData& lines = table.lines();
  const std::vector<Stroke> strokes = table.Strokes(kColumnLines);
  // Closing narrow gaps first keeps a stroke between two close words from counting as one between
  // columns.
  const CJXQDFLR_RangeList content = WithoutGapsBelow(table.Content(Axis::X), lines.section_pixel());
  return !strokes.empty() && std::ranges::all_of(strokes, [&](const Stroke& line) {
    const std::optional<float> x = lines.PagePosition(kColumnLines, line.position);
    return x && IsDrawnInEachRow(line, rows) && content.FindGapContainingValue(*x) >= 0;
  });
}

bool HasInnerCaptionRow(const Area& table) {
  const std::vector<Area> rows = table.Rows();
  // Two rows are skipped at each end; with exactly five, the middle one alone is tested.
  if (rows.size() < 5) return false;
  return std::any_of(rows.begin() + 2, rows.end() - 2, [](const Area& row) {
    const TextRows& text = row.Text();
    return !text.empty() && (IsSingleBlockCaptionBand(text.front()) || IsSingleBlockCaptionBand(text.back()));
  });
}

bool IsFirstColumnNumbered(const Area& table) {
  const std::vector<Area> columns = table.Columns();
  // A lone column passes only without a long vertical run, and a first column with row lines
  // inside is refused.
  if (columns.empty() || (columns.size() == 1 && HasLongVerticalRunInBox(table.lines(), table.box())) ||
      columns.front().Lines(kRowLines).size() > 2) {
    return false;
  }
  const TextRows& text = columns.front().Text();
  return text.size() >= 2 && (AreRowsDigitNumbered(text) || AreRowsLetterNumbered(text));
}

}  // namespace layout
