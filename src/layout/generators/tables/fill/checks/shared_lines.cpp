// Lines of text that run on from column to column: tests of column_checks.h.

#include "layout/basics/typical_size.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/row_agreement.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/gaps/row_pairs.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

bool AreAtSameHeight(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  constexpr float kMost = 0.8f;
  // The overlap is measured against the longer range, so a low line within a tall one fails. 0 to
  // 10 and 1 to 10 share 9 of 10 and match; 3 to 10 shares only 7.
  return a.Intersection(b).Length() >= kMost * std::max(a.Length(), b.Length());
}

// Drops what a column has below the first one. Lists go up the page. False when the rest does not match.
bool CutBelowFirst(const CJXQDFLR_RangeList& first, CJXQDFLR_RangeList& column) {
  int below = 0;
  while (below < column.Count() && !column.At(below).Intersection(first.Front()).HasLength()) ++below;
  // What remains must have as many lines as the first column, and no more than that may be
  // dropped. With three lines in the first, a column of five loses two, but one of seven would
  // lose four and fails. If nothing meets the lowest line, the counts differ and At is not
  // reached.
  if (below == 0 || below > first.Count() || column.Count() - below != first.Count() ||
      !AreAtSameHeight(first.Front(), column.At(below))) {
    return false;
  }
  CJXQDFLR_RangeList kept;
  for (int i = below; i < column.Count(); ++i) kept.Append(column.At(i));
  column = std::move(kept);
  return true;
}

// Of the gaps between the columns of some lines, what is usual.
std::optional<float> FindColumnGapSize(std::span<const TableGridBand> lines, float unit) {
  // The unit is the least character width, for lines whose own width is smaller or not set.
  float character = unit;
  for (const TableGridBand& line : lines) character = std::max(character, line.char_width);
  const CJXQDFLR_RangeList all = UniteExtents(lines);
  std::vector<float> widths;
  for (const RangeGap& gap : Gaps(all)) {
    // Narrower gaps are spaces between words and would pull the usual width down.
    if (gap.Width() >= character) widths.push_back(gap.Width());
  }
  if (widths.empty()) return std::nullopt;
  // If even the narrowest gap is clearly wider than a character, one character is enough to tell
  // columns apart. With characters of 10, gaps of 16 and 40 give 10, while 12 and 40 give their
  // typical width.
  return std::ranges::min(widths) > 1.5f * character ? character : Typical(std::move(widths));
}

CJXQDFLR_RangeList PiecesWithin(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& column,
                                float tolerance) {
  CJXQDFLR_RangeList inside;
  for (const CJXQDFLR_FloatRange& piece : list) {
    // A piece that crosses the edge of the column is left out, not cut. Merging comes afterwards,
    // so it can't join pieces of two columns.
    if (column.Contains(piece)) inside.InsertRange(piece);
  }
  inside.MergeCloserThan(tolerance);
  return inside;
}

}  // namespace

// Measures every column against the first, which needs two lines or more. The top lines must be
// level, and so must the lowest ones, once a longer column has lost what hangs below the first.
bool AreStripLinesAligned(const Area& part) {
  const std::vector<Area> columns = part.Columns();
  if (columns.size() < 2) return false;
  std::vector<CJXQDFLR_RangeList> lists{columns.front().Content(Axis::Y)};
  const CJXQDFLR_RangeList first = lists.front();
  if (first.Count() < 2) return false;
  for (size_t i = 1; i < columns.size(); ++i) {
    CJXQDFLR_RangeList column = columns[i].Content(Axis::Y);
    if (column.Count() < first.Count() || !AreAtSameHeight(first.Back(), column.Back())) return false;
    if (column.Count() == first.Count() ? !AreAtSameHeight(first.Front(), column.Front())
                                        : !CutBelowFirst(first, column)) {
      return false;
    }
    // Here each list has as many lines as the first, so the last check compares columns of equal
    // length.
    lists.push_back(std::move(column));
  }
  return AreRowListsConsistent(lists);
}

bool DoStripsShareLines(const Area& part, int least_columns, int least_lines) {
  const std::vector<Area> columns = part.Columns();
  if (columns.empty() || std::ssize(columns) < least_columns) return false;
  std::vector<CJXQDFLR_RangeList> lists;
  for (const Area& column : columns) {
    const CJXQDFLR_RangeList& lines = column.Content(Axis::Y);
    if (!lines.IsEmpty()) {
      // Blank columns are passed over, but not at the left: the first column sets the number of
      // lines for the union below.
      lists.push_back(lines);
    } else if (lists.empty()) {
      return false;
    }
  }
  // A line of another column that falls between those of the first would raise the count of the
  // union, say from three to four, and fail.
  return std::ssize(lists) >= least_columns && UnionOf(lists).Count() == lists.front().Count() &&
         AreRowListsConsistent(lists, least_columns, least_lines);
}

bool HasRowsOfNumbers(const Area& grid) {
  constexpr int kLeastLines = 3;
  return DoStripsShareLines(grid, 2, kLeastLines) &&
         std::ranges::any_of(grid.Columns(), [](const Area& column) {
           const TextRows& lines = column.Text();
           // The count is tested first, as begin() + 1 needs a line to step over. That first line
           // may be a heading and needn't be a number.
           return std::ssize(lines) >= kLeastLines &&
                  std::all_of(lines.begin() + 1, lines.end(), [](const TableGridBand& line) {
                    return IsNumberWithoutWords(GetBandText(line));
                  });
         });
}

bool DoCellRowsShareColumns(std::span<const Area> cells) {
  if (cells.empty()) return false;
  for (const Area& cell : cells) {
    if (cell.Text().empty()) return false;
  }
  const float unit = cells.front().lines().section_pixel();
  // The first cell alone sets the gap, which then applies to the lines of all cells, so that their
  // columns are split by the same measure.
  const std::optional<float> gap = FindColumnGapSize(cells.front().Text(), unit);
  if (!gap) return false;
  std::vector<CJXQDFLR_RangeList> lines;
  for (const Area& cell : cells) {
    for (const TableGridBand& line : cell.Text()) lines.push_back(WithoutGapsBelow(line.cross_extents, *gap));
  }
  // Every line is compared with every other and in both directions, across cells as well as within
  // one.
  return AllPairsPass(lines.size(), [&](size_t i, size_t k) {
    return AreRangeListsAligned(lines[k], lines[i], unit) && AreRangeListsAligned(lines[i], lines[k], unit);
  });
}

bool AreListsAlignedPerStrip(const Area& part, const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b,
                             float tolerance) {
  const std::vector<Area> columns = part.Columns();
  if (columns.empty()) return false;
  const auto aligned = std::ranges::count_if(columns, [&](const Area& column) {
    const CJXQDFLR_FloatRange span = column.PageBox().value_or(CJXQDFLR_Rect()).Horizontal();
    const CJXQDFLR_RangeList first = PiecesWithin(a, span, tolerance),
                             second = PiecesWithin(b, span, tolerance);
    // A strip where neither list has a piece counts as aligned. If only one has, the lists are
    // compared as they are.
    return (first.IsEmpty() && second.IsEmpty()) ||
           (AreRangeListsAligned(second, first, tolerance) && AreRangeListsAligned(first, second, tolerance));
  });
  // All of one or two columns, else half of the lines around them.
  const auto lines = std::ssize(columns) + 1;
  // One or two columns must all be aligned. Three columns have four lines around them and need
  // two, four columns need three, and five also need three.
  return aligned >= (lines >= 4 ? (lines + 1) / 2 : lines - 1);
}

}  // namespace layout
