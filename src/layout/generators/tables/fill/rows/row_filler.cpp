// Cuts a part of the table at the lines between its rows, and finds the rows that are missing in each strip.

#include "layout/basics/range_algebra.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

constexpr int kLeastSize = 4;  // pixels: a lower strip is the gap of a double line

// Strips that got their rows from their columns hold this one: its rows begin at the first column line from
// which on it has columns with the same lines.
std::optional<int> FindBandPairRowStart(const Fill& fill, const Area& strip) {
  const std::vector<int>& lines = strip.Lines(kColumnLines);
  if (fill.row_bands.empty() || lines.size() < 3) return std::nullopt;
  CJXQDFLR_IntRange around;
  for (const auto& [rows, columns] : fill.row_bands) {
    if (!rows.IsValid() || !rows.Contains(strip.Span(Axis::Y))) continue;
    if (columns.begin == strip.box().x) return std::nullopt;
    const PixelRect box = PixelRect::FromRanges(Axis::X, columns, rows);
    if (!box.Contains(strip.box())) continue;
    std::vector<int> others = CollectLinesInRect(fill.lines, kColumnLines, box);
    if (others.size() < 3 || others[1] != lines.front()) continue;
    others.erase(others.begin());
    if (others != lines) return std::nullopt;
    around.Union(columns);
  }
  if (!around.HasLength()) return std::nullopt;
  std::optional<int> start;
  for (size_t i = 1; i + 2 < lines.size(); ++i) {
    if (!DoStripsShareLines(strip.Part(Axis::X, {around.begin, lines[i]}), 2, 1)) break;
    start = lines[i];
  }
  return start;
}

// The first column is divided in this strip, and its last parts leave all gaps that the other columns leave.
std::optional<int> FindAlignedRowStart(const Area& part, const Area& strip) {
  const std::vector<int>& columns = part.Lines(kColumnLines);
  if (columns.size() < 3) return std::nullopt;
  const std::vector<Area> cells = strip.Part(Axis::X, {columns[0], columns[1]}).Columns();
  if (cells.size() < 2) return std::nullopt;
  const CJXQDFLR_RangeList others = strip.After(kColumnLines, columns[1]).Content(Axis::Y);
  if (others.Count() < 2) return std::nullopt;

  const auto leaves_gaps = [&](size_t index) {
    const CJXQDFLR_RangeList& lines = cells[index].Content(Axis::Y);
    int shared = 0;
    for (const RangeGap& gap : Gaps(others)) {
      for (const RangeGap& own : Gaps(lines))
        shared += own.Width() >= 0.5f * gap.Width() && own.range.Intersects(gap.range);
    }
    if (shared == others.GapCount()) return true;
    if (index > 0 || shared == 0 || shared < lines.GapCount()) return false;
    CJXQDFLR_RangeList clear;
    CopyRangesBridgingGaps(lines, part.lines().section_pixel(), clear);
    return clear.Count() == lines.Count();
  };
  size_t first = cells.size();
  while (first > 0 && leaves_gaps(first - 1)) --first;
  return first == cells.size() ? std::nullopt : std::optional(cells[first].box().x);
}

// The rows of such a strip have been found already, from columns that begin here.
bool HasOpenRows(const Area& strip) {
  return strip.Content(Axis::Y).Count() >= 3 &&
         (DoStripsShareLines(strip, 3, 2) || AreStripLinesAligned(strip));
}

// Much taller than wide, between lines that run close to each other.
bool IsGapOfColumnLines(const Fill& fill, const Area& strip) {
  constexpr int kClose = 10;  // pixels
  if (strip.Height() <= 2 * strip.Width()) return false;
  const std::vector<int> lines = CollectRulingPositionsInSpan(fill.lines, kColumnLines, strip.Span(Axis::Y));
  const auto is_wide = [&](int a, int b) { return b - a > kClose || 4 * (b - a) >= strip.Height(); };
  return !lines.empty() && std::ranges::adjacent_find(lines, is_wide) == lines.end();
}

// What a search leaves to do after its lines are drawn.
struct RestOfRows {
  std::vector<Area> parts;   // to be filled
  std::vector<Area> strips;  // finished once they are
};

void DivideStrip(Fill& fill, const Area& strip, RestOfRows& rest) {
  if (std::optional<Area> part = BuildStripRowSeparators(fill, strip)) {
    rest.parts.push_back(std::move(*part));
    rest.strips.push_back(strip);
  }
}

void FillStrip(Fill& fill, const Area& part, Area strip, RestOfRows& rest) {
  if (fill.edition() == Edition::Full) {
    if (const std::optional<int> start = FindBandPairRowStart(fill, strip)) {
      fill.nested_bands = true;
      DivideStrip(fill, strip.After(kColumnLines, *start), rest);
      fill.nested_bands = false;
      return;
    }
  }
  if (const std::optional<int> start = FindAlignedRowStart(part, strip))
    strip = strip.After(kColumnLines, *start);
  if (!IsStripUnfinished(fill, kRowLines, strip.box()) ||
      (!IsStripStartUnmarked(fill, strip.box()) && !HasOpenRows(strip)) || IsGapOfColumnLines(fill, strip)) {
    return;
  }
  if (IsUndividedCell(strip)) {
    Finish(fill, kRowLines, PixelRect::FromRanges(Axis::X, part.Span(Axis::X), strip.Span(Axis::Y)));
  } else {
    DivideStrip(fill, strip, rest);
  }
}

void FillRowsOnce(Fill& fill, const Area& part, RestOfRows& rest) {
  const std::vector<int> rows = CollectSpanRulings(fill.lines, kRowLines, part.Span(Axis::X));
  if (rows.size() < 2) return;
  if (!fill.whole_header.HasLength()) {
    if (const auto header = MatchesAnyCellTest(fill.lines, part.box(), {rows[0], rows[1]}))
      fill.whole_header = *header;
  }
  for (size_t i = 1; i < rows.size() && part.Width() > kLeastSize; ++i) {
    const CJXQDFLR_IntRange band{rows[i - 1], rows[i]};
    if (band.Length() < kLeastSize || !part.Span(Axis::Y).Contains(band)) continue;
    if (fill.whole_header.HasLength() && fill.whole_header.Contains(band)) continue;
    FillStrip(fill, part, part.Part(Axis::Y, band), rest);
  }
  CommitSeparators(fill);
}

}  // namespace

void FillRows(Fill& fill, const Area& part) {
  RestOfRows rest{{part}, {}};
  for (size_t i = 0; i < rest.parts.size(); ++i) FillRowsOnce(fill, Area(rest.parts[i]), rest);
  for (const Area& strip : rest.strips) Finish(fill, kRowLines, strip);
}

}  // namespace layout
