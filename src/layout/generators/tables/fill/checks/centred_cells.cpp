// Text in the middle of its cells: tests of column_checks.h.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/range_queries.h"
#include "layout/basics/rule_thickness.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

bool IsCentredIn(const CJXQDFLR_RangeList& lines, const CJXQDFLR_Rect& cell, float share) {
  // The middle of the whole block from first to last line is tested, so single lines may lie
  // unevenly within it.
  return Middle(cell.Vertical(), share).ContainsValue(lines.Extent().Center());
}

// ---- One row

enum class ColumnLook : uint8_t { kOther, kCentred, kTall, kOutOfPlace };

class CentredRow {
 public:
  // Keeps a reference, so the row must outlive this object.
  explicit CentredRow(const Area& row) : row_(row) {}

  bool IsRowOfCells() const {
    const std::optional<CJXQDFLR_Rect> page = row_.PageBox();
    const std::vector<Area> columns = row_.Columns();
    // The row must have no row line inside that spans it; single columns may still be divided.
    if (row_.Lines(kRowLines).size() != 2 || columns.size() < 2 || !page) return false;
    size_t centred = 0, tall = 0;
    for (size_t i = 0; i < columns.size(); ++i) {
      const ColumnLook look = LookAt(columns[i], *page, /*is_first=*/i == 0);
      // One column out of place spoils the row, whatever the others look like.
      if (look == ColumnLook::kOutOfPlace) return false;
      centred += look == ColumnLook::kCentred;
      tall += look == ColumnLook::kTall;
    }
    // Centred columns alone prove nothing: a tall one must stand beside them, or all must be tall.
    // A column of another look does no harm in the first case.
    return (centred > 0 && tall > 0) || tall == columns.size();
  }

 private:
  ColumnLook LookAt(const Area& column, const CJXQDFLR_Rect& page, bool is_first) const {
    const auto lines = static_cast<float>(column.Lines(kRowLines).size());
    const CJXQDFLR_RangeList& text = column.Content(Axis::Y);
    if (lines < 2 || text.IsEmpty()) return ColumnLook::kOther;
    const float height = text.Extent().Length();
    if (lines > 2) {
      // A column with three lines has two cells; in a row 90 high it is tall when its text reaches
      // over more than 60, since 90 * 2 < 60 * 3 just fails.
      if (page.Height() * (lines - 1) < height * lines) return ColumnLook::kTall;
      return LookAtCells(column);
    }
    // A single label beside lines that have rows of their own.
    const bool is_label =
        is_first && text.Count() == 1 &&
        DoStripsShareLines(row_.Part(Axis::X, {column.Span(Axis::X).end, row_.Lines(kColumnLines).back()}));
    // A centred first label is still out of place when the columns to its right share lines of
    // text, because these are then rows of their own.
    if (!IsCentredIn(text, page, 0.1f) || is_label) return ColumnLook::kOutOfPlace;
    return height < 0.5f * page.Height() ? ColumnLook::kCentred : ColumnLook::kOther;
  }

  static ColumnLook LookAtCells(const Area& column) {
    ColumnLook look = ColumnLook::kOther;
    for (const Area& cell : column.Rows()) {
      const std::optional<CJXQDFLR_Rect> page = cell.PageBox();
      if (!page) return ColumnLook::kOutOfPlace;
      const CJXQDFLR_RangeList& text = cell.Content(Axis::Y);
      if (text.IsEmpty()) continue;
      // Text that fills more than half of its cell cannot show that it is centred, so the whole
      // column tells nothing.
      if (text.Extent().Length() > 0.5f * page->Height()) return ColumnLook::kOther;
      // A single line across the centre is accepted, but does not by itself make the column
      // centred.
      if (text.Count() == 1 && text.Front().ContainsValue(page->Vertical().Center())) continue;
      // The search stops at the first cell off centre and keeps what earlier cells have shown.
      if (!IsCentredIn(text, *page, 0.1f)) return look;
      look = ColumnLook::kCentred;
    }
    return look;
  }

  const Area& row_;
};

// ---- Columns below a header

class HeaderedGrid {
 public:
  // header_height_ is computed from rows_, which works because rows_ is declared before it. It is
  // zero with fewer than two row lines.
  explicit HeaderedGrid(const Area& part)
      : part_(part),
        lines_(part.lines()),
        rows_(part.Lines(kRowLines)),
        columns_(part.Lines(kColumnLines)),
        header_height_(rows_.size() < 2 ? 0 : rows_[1] - rows_[0]) {}

  bool IsGrid() const {
    if (columns_.size() < 3 || rows_.size() < 2) return false;
    if (header_height_ <= kLowHeader) {
      // No value ends the test, while false only passes on to the comparison of text further down.
      // True still needs a row whose columns share lines.
      const std::optional<bool> regular = HasRegularRows();
      if (!regular) return false;
      if (*regular && HasRowWithSharedLines()) return true;
    }
    // From here on the text has to prove the grid, and that takes at least three columns.
    if (columns_.size() < 4) return false;
    const bool has_one_row = rows_.size() == 3;
    if (header_height_ <= 4 && has_one_row) return IsRowBelowThinHeader();
    // A header that is left out cannot add lines of its own to the rows that are compared.
    const bool skips_header = (header_height_ <= kLowHeader && has_one_row) ||
                              MatchesAnyCellTest(lines_, part_.box(), {rows_[0], rows_[1]}).has_value();
    return HasAlignedRows(skips_header ? Body() : part_);
  }

 private:
  Area Body() const { return part_.Part(Axis::Y, {rows_[1], part_.Span(Axis::Y).end}); }

  // All rows have the columns of the header, without lines inside their cells; or all but the last have them.
  // Nothing when the header has columns of its own that do not go on.
  std::optional<bool> HasRegularRows() const {
    const std::vector<Area> strips = part_.Rows();
    const std::vector<int> titles = strips.front().Lines(kColumnLines);
    if (titles.size() == columns_.size()) {
      // The count of lines is compared, not their positions, and no cell may have a row line
      // between its top and bottom.
      return std::ranges::all_of(strips, [&](const Area& strip) {
        return strip.Lines(kColumnLines).size() == columns_.size() &&
               std::ranges::all_of(strip.Columns(),
                                   [](const Area& cell) { return cell.Lines(kRowLines).size() == 2; });
      });
    }
    if (rows_.size() < 4 || titles != lines_.Separators(kColumnLines) ||
        titles.size() != lines_.Lengths(kColumnLines).size()) {
      return std::nullopt;
    }
    for (size_t i = 1; i < strips.size(); ++i) {
      // With three strips, the second must repeat the lines of the header and the third must have
      // all those of the part. Any other pattern gives no value.
      if (strips[i].Lines(kColumnLines) != (i + 1 == strips.size() ? columns_ : titles)) return std::nullopt;
    }
    return true;
  }

  bool HasRowWithSharedLines() const {
    const std::vector<Area> strips = part_.Rows();
    return std::any_of(strips.begin() + 1, strips.end(), [&](const Area& strip) {
      // A strip lower than the header is no evidence. The second test is for a strip that takes up
      // more than half of the part, such as 60 of 100.
      return strip.Height() >= header_height_ &&
             (DoStripsShareLines(strip) ||
              (part_.Height() < 2 * strip.Height() && DoColumnsShareRowDivision(strip)));
    });
  }

  bool IsRowBelowThinHeader() const {
    const LineRuns& drawn = lines_.GetLinePixelSet(kRowLines);
    // The search begins after the line under the header, so that line itself does not count; a
    // drawn one before the bottom makes this more than one row.
    const auto inside = drawn.upper_bound(rows_[1]);
    if (inside != drawn.end() && inside->first < rows_[2]) return false;
    const TableKind kind = lines_.region().kind;
    if (kind == TableKind::kHalfRuled || kind == TableKind::kHalfShaded) return true;
    // For other kinds of table, the first column must show at least two separate lines of text.
    return Body().Part(Axis::X, {columns_[0], columns_[1]}).Content(Axis::Y).Count() >= 2;
  }

  bool HasAlignedRows(const Area& body) const {
    constexpr float kMost = 0.67f;
    std::vector<CJXQDFLR_RangeList> columns;
    for (size_t i = 1; i < columns_.size(); ++i) {
      const CJXQDFLR_RangeList lines = body.Part(Axis::X, {columns_[i - 1], columns_[i]}).Content(Axis::Y);
      if (!lines.IsEmpty()) columns.push_back(lines);
    }
    // At least half of the columns need text: of five, three.
    if (2 * columns.size() < columns_.size() - 1) return false;
    if (header_height_ <= kOneLine && rows_.size() == 3) {
      const Area below = Body();
      if (below.Lines(kColumnLines).size() != columns_.size() ||
          std::ranges::any_of(below.Columns(), IsPunctuatedTextBlock))  // framed paragraphs side by side
        return false;
    }
    // The lines of all columns taken together serve as the rows, against which each column is then
    // measured.
    const CJXQDFLR_RangeList& rows = body.Content(Axis::Y);
    if (rows.IsEmpty()) return false;
    // The product is cut to a whole number and must be exceeded: for 5 it is 3, so 4 are needed,
    // and for 10 it is 6, so 7.
    const auto most_of = [](auto count) { return static_cast<int>(kMost * static_cast<float>(count)); };
    const auto is_aligned = [&](const CJXQDFLR_FloatRange& row) {
      const auto count = std::ranges::count_if(
          columns, [&](const CJXQDFLR_RangeList& column) { return HasLineInRow(column, row); });
      // Up to four columns must all have a line in the row; only with more may some be missing.
      return count == std::ssize(columns) || (columns.size() > 4 && count > most_of(columns.size()));
    };
    return std::ranges::count_if(rows, is_aligned) > most_of(rows.Count()) || AreEvenColumns(columns, rows);
  }

  static bool HasLineInRow(const CJXQDFLR_RangeList& column, const CJXQDFLR_FloatRange& row) {
    const int line = IndexOfRangeHolding(column, CJXQDFLR_FloatRange::At(row.Center()));
    // The centre of the row must fall well inside the line, not near its edge.
    if (line >= 0 && column.At(line).Subrange(0.75f).ContainsValue(row.Center())) return true;
    const CJXQDFLR_IntRange near = RangeListIndexRangeOverlapping(column, row);
    for (int i = near.begin; i < near.end; ++i) {
      const CJXQDFLR_FloatRange inside = column.At(i);
      // The first piece that lies within the row decides, and it passes only when it is thinner
      // than a hairline and touches neither edge of the row.
      if (row.Contains(inside))
        return inside.HasLength() && inside.Length() < thickest::kHairline && inside.lo > row.lo &&
               inside.hi < row.hi;
    }
    return false;
  }

  // Many columns of lines that stand far apart, and reach down equally far.
  static bool AreEvenColumns(std::span<const CJXQDFLR_RangeList> columns, const CJXQDFLR_RangeList& rows) {
    constexpr size_t kFewest = 6;
    constexpr float kAsHigh = 0.75f;
    // Two lines in the first column are needed to have a gap to measure, and they keep the
    // division below from meeting a zero count.
    if (columns.size() < kFewest || columns.front().Count() < 2 || rows.Count() < 2) return false;
    const CJXQDFLR_RangeList& first = columns.front();
    const float usual = first.TotalLength() / static_cast<float>(first.Count());
    const bool is_wide_spaced = std::ranges::all_of(Gaps(first), [&](const RangeGap& gap) {
      return gap.Width() >= 3 * usual &&
             std::ranges::any_of(GapsMeeting(rows, gap.range),
                                 [&](const RangeGap& row_gap) { return gap.range.Contains(row_gap.range); });
    });
    return is_wide_spaced && std::ranges::all_of(columns, [&](const CJXQDFLR_RangeList& column) {
             // When the first column reaches over 200, each one must reach over at least 150.
             return column.Extent().Length() >= kAsHigh * first.Extent().Length();
           });
  }

  const Area& part_;
  const CJXQDFLR_BorderInfoData& lines_;
  const std::vector<int> rows_, columns_;
  const int header_height_;
};

}  // namespace

bool IsRowOfCentredCells(const Area& row) { return CentredRow(row).IsRowOfCells(); }

bool HasCentredLabelRows(const Area& part) {
  constexpr float kFifth = 0.2f;
  if (part.Lines(kColumnLines).size() < 4) return false;
  const CJXQDFLR_BorderInfoData& lines = part.lines();
  const CJXQDFLR_IntRange sides = part.Span(Axis::X), height = part.Span(Axis::Y);
  // Row lines are chosen by the width of the part alone, so the loop below also visits rows above
  // and beneath it.
  const std::vector<int> rows = CollectSpanRulings(lines, kRowLines, sides);
  const auto first = std::ranges::lower_bound(rows, height.begin);
  // The count is tested first, as the second line is read right after. The first row that begins
  // in the part must end in it and be as low as a header.
  if (rows.end() - first < 2 || *(first + 1) > height.end || *(first + 1) - *first > kLowHeader) return false;

  size_t count = 0;
  for (size_t i = 1; i < rows.size(); ++i) {
    std::vector<int> columns = CollectRulingPositionsInSpan(lines, kColumnLines, {rows[i - 1], rows[i]});
    // Lines beyond the sides would otherwise shift which column is taken for the label.
    std::erase_if(columns, [&](int x) { return x < sides.begin || x > sides.end; });
    if (columns.size() < 4) return false;
    const auto cell = [&](int left, int right) {
      return part.At({left, rows[i - 1], right - left, rows[i] - rows[i - 1]});
    };
    // All columns after the first are measured as one cell.
    const Area label = cell(columns[0], columns[1]), rest = cell(columns[1], columns.back());
    const std::optional<CJXQDFLR_Rect> label_page = label.PageBox(), rest_page = rest.PageBox();
    if (!label_page || !rest_page) return false;
    const CJXQDFLR_RangeList &label_lines = label.Content(Axis::Y), &rest_lines = rest.Content(Axis::Y);
    // An empty label is accepted, but the rest must have at least two lines and be centred as a
    // whole. A row that fails is passed over, not counted against the others.
    if ((!label_lines.IsEmpty() && !IsCentredIn(label_lines, *label_page, kFifth)) ||
        rest_lines.Count() < 2 || !IsCentredIn(rest_lines, *rest_page, kFifth)) {
      continue;
    }
    const auto blocks = [&](const CJXQDFLR_RangeList& list) {
      CJXQDFLR_RangeList bridged;
      CopyRangesBridgingGaps(list, 2 * lines.section_pixel(), bridged);
      return bridged.Count();
    };
    // Lines closer than two section pixels join into a block. The label may have one at most,
    // while the rest must keep two or more.
    count += blocks(label_lines) <= 1 && blocks(rest_lines) >= 2;
  }
  // Five row lines bound four rows, of which two must qualify; four lines bound three rows, and
  // again two are needed.
  return count >= rows.size() / 2;
}

bool IsHeaderedColumnGrid(const Area& part) { return HeaderedGrid(part).IsGrid(); }

}  // namespace layout
