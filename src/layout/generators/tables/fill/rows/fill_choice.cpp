// Where are rows sought? In the whole table, beside its first column, or only where columns have rows
// already.

#include "base/numbers.h"
#include "layout/basics/range_algebra.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/checks/line_checks.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/row_agreement.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/row_rules.h"

namespace layout {
namespace {

constexpr auto kAlong = &TableGridBand::along_extents;

std::optional<LinePlacement> PlacementInCell(const Area& cell) {
  const std::optional<CJXQDFLR_Rect> box = cell.PageBox();
  // A cell without a place on the page is measured against an empty box.
  return ClassifyBandsVerticalPlacement(cell.ContentRows(), box.value_or(CJXQDFLR_Rect{}));
}

std::vector<TextRows> LinesOf(std::span<const Area> cells) {
  std::vector<TextRows> lines;
  for (const Area& cell : cells) lines.push_back(cell.ContentRows());
  return lines;
}

bool StandInLine(const Fill& fill, const TextRows& lines) {
  return AreBandsAlignedAtTableEdge(lines, TextEnd::kStart, InnerGaps::kAllowed) ||
         AreBandsAlignedAtTableEdge(lines, TextEnd::kEnd, InnerGaps::kAllowed) ||
         AreBandsCentredLines(fill.lines, lines);
}

// ---- One row of two columns

// Between two texts of the first column, the second one leaves one gap that is clearly wider than the others.
bool HasWideGapsBesideLabels(const Fill& fill, const CJXQDFLR_RangeList& labels,
                             const CJXQDFLR_RangeList& texts) {
  constexpr float kClear = 1.5f;
  if (texts.Count() < 3 * labels.Count()) return false;
  CJXQDFLR_RangeList blocks;
  // Labels that stand close together become one block. Six of them have to leave at least three
  // blocks, else too few gaps remain to judge by.
  CopyRangesBridgingGaps(labels, 2 * fill.lines.section_pixel(), blocks);
  if (2 * blocks.Count() < labels.Count()) return false;
  for (const RangeGap& gap : Gaps(blocks)) {
    std::vector<float> inside;
    for (const RangeGap& other : GapsMeeting(texts, gap.range)) {
      if (gap.range.Contains(other.range)) inside.push_back(other.Width());
    }
    if (inside.empty()) return false;
    if (inside.size() == 1) continue;
    std::ranges::sort(inside);
    const float most = inside.back(), next = inside[inside.size() - 2], least = inside.front();
    // Gaps of 3, 4 and 9 pass: 9 is at least 1.5 times 4, and 4 is at most 1.5 times 3. With 5 in
    // place of 9, the widest does not stand out.
    if (kClear * next > most || next > kClear * least) return false;
  }
  return true;
}

bool HaveRowsOfTwoColumns(const Fill& fill, const std::vector<Area>& cells) {
  const TextRows &labels = cells[0].ContentRows(), &texts = cells[1].ContentRows();
  // Both ways to agree need labels that are aligned. For the second, the texts must be aligned
  // too, and the division of one column has to fit the other's, in either direction.
  if (!StandInLine(fill, labels)) return false;
  const CJXQDFLR_RangeList left = UniteExtents(labels, kAlong), right = UniteExtents(texts, kAlong);
  return HasWideGapsBesideLabels(fill, left, right) ||
         (StandInLine(fill, texts) &&
          (IsDivisionCompatible(left, right) || IsDivisionCompatible(right, left)));
}

// ---- Many rows

// What the rows of a table tell that hold more than one line of text.
struct RowPoll {
  int alike = 0;   // their columns take the same of the height
  int tested = 0;  // or their other columns do
  // Rows whose columns reach very differently far, or where a single label stands in the middle
  // and the other columns disagree.
  int uneven = 0;
  std::vector<std::vector<int>> counts;  // of lines, by column
  std::map<int, int> rows_by_first;      // how many rows have so many lines in the first column
  bool first_has_all = true;             // lines of the row
};

// How much of the row each column takes, from that end from which it is less.
std::set<float> ReachesIn(std::span<const Area> cells, const CJXQDFLR_FloatRange& row) {
  std::set<float> reaches;
  for (const Area& cell : cells) {
    const CJXQDFLR_FloatRange extent = UniteExtents(cell.ContentRows(), kAlong).Extent();
    // In a row from 100 to 160, text from 130 to 160 takes 60 from the bottom and 30 from the top,
    // so 30 counts. Equal reaches fall together in the set.
    if (extent.IsValid()) reaches.insert(std::min(extent.hi - row.lo, row.hi - extent.lo));
  }
  return reaches;
}

void PollRow(const Area& row, std::span<const Area> columns, RowPoll& poll) {
  const TextRows& lines = row.ContentRows();
  const CJXQDFLR_FloatRange extent = UniteExtents(lines, kAlong).Extent();
  if (lines.size() < 2 || !extent.IsValid()) return;
  std::vector<Area> cells;
  std::vector<int> counts;
  for (const Area& column : columns) {
    // Cut by the columns of the table, not of the row, so that all rows have equally many counts,
    // which AreUsualRowsEven adds up by column.
    cells.push_back(row.Part(Axis::X, column.Span(Axis::X)));
    counts.push_back(static_cast<int>(cells.back().ContentRows().size()));
  }
  if (cells.empty()) return;
  const int first = counts.front();
  ++poll.rows_by_first[first];
  poll.first_has_all &= static_cast<int>(lines.size()) == first;
  poll.counts.push_back(std::move(counts));

  const auto others_agree = [&] {
    return AreGroupedRowsColumnConsistent(LinesOf(std::span(cells).subspan(1)));
  };
  // A single label in the middle takes little more than half of the row from either end, which
  // would speak against columns that fill it. So the others are compared among themselves.
  if (first == 1 && PlacementInCell(cells.front()) == LinePlacement::kMiddle) {
    if (others_agree()) {
      ++poll.alike;
      ++poll.tested;
    } else {
      ++poll.uneven;
    }
    return;
  }
  const std::set<float> reaches = ReachesIn(cells, extent);
  if (reaches.size() < 2) {
    ++poll.alike;
    ++poll.tested;
    return;
  }
  // Reaches of 30 and 36 are alike, as 1.25 times 30 is 37.5; 30 and 80 are uneven, as 2.5 times
  // 30 is 75. An uneven row can still count as tested.
  const float least = *reaches.begin(), most = *reaches.rbegin();
  if (most > 2.5f * least) ++poll.uneven;
  if (others_agree()) {
    ++poll.tested;
    poll.alike += 1.25f * least > most;
  }
}

// In the usual kinds of rows, no column has more than twice as many lines as another.
bool AreUsualRowsEven(const RowPoll& poll) {
  int most = 0, total = 0;
  for (const auto& [lines, rows] : poll.rows_by_first) {
    most = std::max(most, rows);
    total += rows;
  }
  const auto kinds =
      std::ranges::count_if(poll.rows_by_first, [most](const auto& e) { return e.second == most; });
  // A usual kind is one number of first-column lines that at least half of the rows have, or two
  // equally frequent ones with at least three eighths each, such as 3 and 3 out of 8 rows. Without
  // one there is nothing to hold against the table.
  if (!(kinds == 1 && 2 * most >= total) && !(kinds == 2 && 8 * most >= 3 * total)) return true;
  std::vector<int> sums(poll.counts.front().size());
  for (const std::vector<int>& row : poll.counts) {
    if (poll.rows_by_first.at(row.front()) != most) continue;
    for (size_t i = 0; i < row.size(); ++i) sums[i] += row[i];
  }
  const auto [least_sum, most_sum] = std::ranges::minmax(sums);
  // Columns with 6 and 12 lines in sum pass, 6 and 13 do not.
  return 2 * least_sum >= most_sum;
}

bool AreRowsEven(const RowPoll& poll, size_t columns) {
  // No row told anything. Leaving here also lets AreUsualRowsEven read the first of the counts.
  if (poll.counts.empty()) return false;
  // Rounded down: of five rows, three must be tested, or at most one may be uneven.
  const int half = static_cast<int>(poll.counts.size()) / 2;
  if (poll.alike >= 1 && poll.tested >= 2 && poll.tested > half) return true;
  if (poll.uneven == 0 || (columns >= 3 && poll.first_has_all)) return true;
  return poll.uneven < half && AreUsualRowsEven(poll);
}

bool IsHeaderToSkip(const Fill& fill, const Area& row, size_t columns) {
  return fill.region().kind == TableKind::kRuled || fill.IsBorderless() ||
         (row.Height() <= kLowHeader && columns < 2 * fill.lines.Records(kColumnLines).size());
}

// Rules around titles, units and total leave the whole body in one row. Of the others, a wrapped title
// doesn't tell how that one is to be filled.
//
//   ------------------------
//   Unit       |  EUR |  per
//              |      | head
//   ------------------------
//   Norway     |   12 |    7
//   Sweden     |   31 |    4   <- holds most lines
//   Denmark    |   14 |    9
//   ------------------------
//   Total      |   57 |   20
const Area* FindBody(std::span<const Area> rows) {
  size_t lines = 0;
  const Area* body = nullptr;
  for (const Area& row : rows) {
    const size_t own = row.ContentRows().size();
    // Rows with one line count neither as the body nor in the sum. In the picture the titles have
    // two lines and the body three, which is more than half of five. The result points into the
    // caller's rows, where it is compared by address.
    if (own < 2) continue;
    lines += own;
    if (!body || own > body->ContentRows().size()) body = &row;
  }
  return body && 2 * body->ContentRows().size() > lines ? body : nullptr;
}

}  // namespace

bool ShouldFillWholeTable(const Fill& fill, const Area& table) {
  constexpr size_t kFewRows = 3;
  const SpanTable<std::vector<LineCut>>& cuts = fill.lines.share.line_cuts;
  if (cuts.size() == 1 && cuts.begin()->first == table.Span(Axis::X)) return true;

  const std::vector<Area> rows = table.Rows(), columns = table.Columns();
  if (rows.size() == 1 && columns.size() == 1) return false;
  if (rows.size() == 1 && columns.size() == 2) return HaveRowsOfTwoColumns(fill, columns);
  if (columns.size() < 2 && std::ranges::all_of(rows, [&](const Area& row) {
        return CollectSpanRulings(fill.lines, kColumnLines, row.Span(Axis::Y)).empty();
      })) {
    return false;
  }
  if (rows.size() <= kFewRows) return true;
  RowPoll poll;
  const Area* const body = FindBody(rows);
  for (const Area& row : rows) {
    // With a body, one row at most is polled. Then half is 0 in AreRowsEven, and what counts is
    // that the row is not uneven, or that there are three columns and the first has all its lines.
    if (body && &row != body) continue;
    if (&row != &rows.front() || !IsHeaderToSkip(fill, row, columns.size())) PollRow(row, columns, poll);
  }
  return AreRowsEven(poll, columns.size());
}

void FillBesideRowHeaderColumn(Fill& fill, const Area& table) {
  constexpr float kFewRows = 0.2f;  // whose columns may have other lines
  constexpr int kDoubleLine = 6;    // pixels
  if (table.box() != fill.fill_box || fill.region().kind == TableKind::kRuled) return;
  const std::vector<Area> rows = table.Rows();
  const std::vector<int>& columns = table.Lines(kColumnLines);
  if (rows.size() < 2 || columns.size() < 4) return;

  // With 12 rows this is 3: two rows may disagree, and the third ends the search.
  int left = base::CeilToInt(kFewRows * static_cast<float>(rows.size()));
  std::optional<std::vector<int>> common;
  LinePlacement titles = LinePlacement::kNoLine;
  for (const Area& row : rows) {
    // So low a first row is taken for the space inside a double line.
    if (&row == &rows.front() && row.Height() <= kDoubleLine) continue;
    if (!common) common = row.Lines(kColumnLines);
    if (row.Lines(kColumnLines) != *common) return;
    const std::vector<Area> cells = row.Columns();
    if (!cells.empty()) {
      const LinePlacement title = *PlacementInCell(cells.front());
      if (title == LinePlacement::kUnclear) return;
      // Cells without a line fit any placement; the first clear one binds the rows after it.
      if (titles == LinePlacement::kNoLine) titles = title;
      if (title != LinePlacement::kNoLine && title != titles) return;
    }
    const std::span<const Area> others = std::span(cells).subspan(std::min<size_t>(cells.size(), 1));
    if (!AreBandGroupDivisionsCompatible(LinesOf(others)) && --left == 0) return;
  }
  FillRows(fill, table.After(kColumnLines, columns[1]));
}

void FillRecordedBands(Fill& fill, const Area& table, std::span<const CJXQDFLR_IntRange> parts,
                       CJXQDFLR_IntRange rest) {
  if (fill.row_bands.empty() || parts.empty() || rest.Length() <= 3) return;

  // The rows that were found in all parts.
  CJXQDFLR_IntRangeSet common;
  for (const CJXQDFLR_IntRange& part : parts) {
    const CJXQDFLR_IntRange columns = part.Intersection(table.Span(Axis::X));
    CJXQDFLR_IntRangeSet rows;
    for (const auto& [band, span] : fill.row_bands) {
      if (span.Equals(columns)) rows.Insert(band);
    }
    if (rows.IsEmpty()) return;
    // The rows of each part must lie in those gathered so far and then replace them, so the set
    // can only narrow.
    if (!common.IsEmpty() &&
        !std::ranges::all_of(rows, [&](CJXQDFLR_IntRange band) { return common.ContainsRange(band); })) {
      return;
    }
    common = std::move(rows);
  }
  const auto area_of = [&](CJXQDFLR_IntRange rows) {
    return table.At(PixelRect::FromRanges(Axis::X, rest, rows));
  };
  // A single part has no second one to confirm its rows. It must have given one band, and the
  // remaining columns must share their lines in each row of it.
  if (parts.size() == 1) {
    const std::vector<Area> rows = area_of(common.Front()).Rows();
    if (common.Count() > 1 || rows.empty() ||
        !std::ranges::all_of(rows, [](const Area& row) { return DoStripsShareLines(row); })) {
      return;
    }
  }

  for (const CJXQDFLR_IntRange& band : common) {
    const Area area = area_of(band);
    const std::vector<int> columns = area.Lines(kColumnLines);
    const std::vector<Area> rows = area.Rows();
    // Fewer than three lines bound fewer than two columns. Leaving here keeps what was filled in
    // earlier bands.
    if (rows.empty() || columns.size() < 3) return;
    bool is_even = true;
    for (const Area& row : rows) {
      if (row.ContentRows().size() < 2) continue;
      if (row.Lines(kColumnLines) != columns) return;
      if (row.After(kColumnLines, columns[1]).ContentRows().size() < 2) continue;
      is_even = DoColumnsShareRowDivision(row);
      // Unlike column lines that differ, an uneven row leaves out this band alone; the next ones
      // are still tried.
      if (!is_even) break;
    }
    if (is_even) FillRows(fill, area);
  }
}

}  // namespace layout
