// Does a part of a table hold a cell whose text leaves a gap? It is looked for where there is most room: in
// the widest cells first.

#include "base/numbers.h"
#include "layout/basics/range_algebra.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

// Whether all is known of the part, or it says itself what it is.
std::optional<bool> AnswerForWholePart(const Fill& fill, const Area& part, Axis axis) {
  // Asked for columns, the answer is yes or still open, but not no. While fill.beside_header_cell
  // is set, as SearchBelowCell does around its searches, it is yes without a look at any cell.
  if (axis == kColumnLines) {
    const bool is_table_below_caption = fill.lines.has_caption && part.box() == fill.fill_box;
    return fill.beside_header_cell || is_table_below_caption ? std::optional(true) : std::nullopt;
  }
  // For rows it is the other way round: one failed check settles it as no, while passing them all
  // proves nothing yet and the cells have to be looked at.
  const bool may_have_rows = IsStripUnfinished(fill, kRowLines, part.box()) &&
                             IsStripStartUnmarked(fill, part.box()) && PassesFormulaRowCheck(part) &&
                             IsNotChapterOrNameColumn(part) && !InnerRulesCoverWidth(fill.lines, part.box());
  return may_have_rows ? std::nullopt : std::optional(false);
}

// Sentences that no header stands above.
bool IsProseWithoutHeader(const Fill& fill, const Area& cell) {
  if (fill.lines.has_caption || fill.whole_header.HasLength() || fill.fill_box.IsEmpty()) return false;
  const CJXQDFLR_IntRange table = fill.fill_box.Rows();
  std::vector<int> rows = CollectSpanRulings(fill.lines, kRowLines, cell.Span(Axis::X));
  // Both bounds are kept, since the rulings that lie exactly on them are the outer edges of the
  // table.
  std::erase_if(rows, [&](int row) { return row < table.begin || row > table.end; });
  // Two rulings enclose a single row, and with more of them a first row of at most kLowHeader
  // counts as a header: neither is prose here. With fewer than two the text alone decides.
  if (rows.size() == 2 || (rows.size() > 2 && rows[1] - rows[0] <= kLowHeader)) return false;
  return IsPunctuatedTextBlock(cell);
}

// With a char_width of 10 the height must be below 12.5, and the inked width must lie between 9
// and 11.
bool IsOneCharacter(const TableGridBand& line) {
  constexpr float kNotTaller = 1.25f, kSlack = 0.1f;
  return line.char_width * kNotTaller > line.char_height &&
         std::fabs(line.cross_extents.TotalLength() / line.char_width - 1) < kSlack;
}

// A cell that no line divides.
bool LeavesGap(const Fill& fill, const Area& cell) {
  constexpr int kSparse = 10;  // pixels for each line of text
  constexpr float kWholeWidth = 0.8f;
  if (IsProseWithoutHeader(fill, cell) || HasInnerRectangleInBox(fill.lines, cell.box())) return false;
  const TextRows& lines = cell.Text();
  // Without lines of text the other content of the cell can still show a gap; a cell with no
  // content at all has none.
  if (lines.empty()) return !cell.ContentRows().empty() && !IsSingleColumnCell(cell);
  if (std::ranges::all_of(lines, IsOneCharacter)) return false;

  // Three lines in a cell 31 pixels high are sparse, in one 30 pixels high they are not. A sparse
  // cell must still fall into two ranges after small gaps are bridged, or it counts as undivided.
  if (std::ssize(lines) * kSparse < cell.Height()) {
    CJXQDFLR_RangeList content, bridged;
    float width = 0;
    for (const TableGridBand& line : lines) {
      content.AddAll(line.cross_extents);
      width = std::max(width, CharSize{line.char_width, line.char_height}.Gap());
    }
    CopyRangesBridgingGaps(content, 2 * std::min(width, fill.lines.section_pixel()), bridged);
    if (bridged.Count() < 2) return false;
  }
  const std::vector<int>& columns = fill.lines.Separators(kColumnLines);
  // Without separators this is 0, so the width test below holds for a cell of any positive width
  // and the numbering decides.
  const auto table_width = static_cast<float>(columns.empty() ? 0 : columns.back() - columns.front());
  if (static_cast<float>(cell.Width()) > kWholeWidth * table_width && IsFirstColumnNumbered(cell))
    return true;
  return !IsSingleColumnCell(cell);
}

}  // namespace

// The axis flips with each level, so rows are cut into cells, those cells into rows, and so on.
// The descent ends at a part with no line besides its two edges in the direction looked at, and
// LeavesGap judges that.
bool HasSplittableCell(const Fill& fill, const Area& part, Axis axis, bool is_top_level) {
  constexpr int kLeastWidth = 4;  // pixels
  constexpr float kWidest = 0.66f;
  if (part.Width() < kLeastWidth) return false;
  if (is_top_level) {
    if (const std::optional<bool> answer = AnswerForWholePart(fill, part, axis)) return *answer;
  }

  // Missing columns are looked for row by row, missing rows column by column.
  const Axis cuts = Other(axis);
  const CJXQDFLR_IntRange across = part.Span(Other(cuts));
  std::vector<int> lines = CollectSpanRulings(fill.lines, cuts, part.Span(cuts));
  std::erase_if(lines, [&](int line) { return line < across.begin || line > across.end; });
  if (lines.size() < 2) return false;
  if (lines.size() == 2) return LeavesGap(fill, part);
  if (axis == kColumnLines && HasClearColumnGapAcrossRows(part)) return true;

  std::vector<CJXQDFLR_IntRange> cells;
  for (size_t i = 1; i < lines.size(); ++i) cells.push_back({lines[i - 1], lines[i]});
  std::ranges::stable_sort(cells, std::greater(), &CJXQDFLR_IntRange::Length);
  // The narrowest third or so is skipped: of 3 cells 2 are searched, of 4 cells 3, of 10 cells 7.
  // Two cells are both searched.
  if (cells.size() > 2) cells.resize(base::CeilToInt(kWidest * static_cast<float>(cells.size())));
  return std::ranges::any_of(cells, [&](CJXQDFLR_IntRange cell) {
    return HasSplittableCell(fill, part.Part(Other(cuts), cell), cuts, /*is_top_level=*/false);
  });
}

}  // namespace layout
