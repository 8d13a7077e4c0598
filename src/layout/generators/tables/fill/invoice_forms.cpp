// Chinese tax invoices are ruled forms that leave out the lines between their items. The header holds the
// words before the number of a taxpayer.

#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/clear_gaps.h"
#include "layout/generators/tables/fill/fill_pass.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/ruling_completion.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

constexpr std::u16string_view kTaxNumber = u"纳税人识别号";

// Keeps "no words here" apart from "not a cell of plain text", because the search through a header
// goes on after the first and stops at the second.
enum class Found : uint8_t { kNo, kYes, kNotOnlyText };

// Whether a line of the cell has the words: at its start, or anywhere. Lines with pictures are those of
// another form.
Found FindTaxNumber(const Area& cell, bool at_start) {
  for (const TableGridBand& line : cell.Text()) {
    // A line without elements counts as not only text too, since all_of would accept it.
    if (line.elements.empty() || !std::ranges::all_of(line.elements, &CJXQDFLR_ContentElement::IsText))
      return Found::kNotOnlyText;
    const int place = GetBandText(line).Find(kTaxNumber);
    if (at_start ? place == 0 : place >= 0) return Found::kYes;
  }
  return Found::kNo;
}

// The first cell with an answer decides. A picture in a cell before the words therefore means no,
// even if a later cell has them.
bool HeaderHasTaxNumber(const Area& header) {
  for (const Area& cell : header.Columns()) {
    const Found found = FindTaxNumber(cell, /*at_start=*/true);
    if (found != Found::kNo) return found == Found::kYes;
  }
  return false;
}

// Buyer, items, sum, seller.
bool IsStandardInvoice(const std::vector<Area>& rows) {
  // Lines include both sides of the row, so 5, 9, 3 and 5 mean four, eight, two and four cells. A
  // table with more or fewer than four rows is not equal either.
  constexpr std::array<size_t, 4> kColumnLinesOfRows{5, 9, 3, 5};
  return std::ranges::equal(rows, kColumnLinesOfRows, {},
                            [](const Area& row) { return row.Lines(kColumnLines).size(); });
}

// The lines of text fill the row, with room between them.
void SplitItems(Fill& fill, const Area& items) {
  const CJXQDFLR_RangeList lines = items.Content(Axis::Y);
  const std::optional<CJXQDFLR_Rect> box = items.PageBox();
  if (lines.Count() < 2 || !box) return;
  const CJXQDFLR_FloatRange first = lines.Front(), last = lines.Back();
  if (first.lo - box->bottom <= first.Length() && box->top - last.hi <= last.Length() &&
      lines.GapAt(0).Length() >= std::max(first.Length(), last.Length())) {
    AddRowsBetweenLines(fill, items, lines);
  }
}

// The titles of the items leave at least six gaps that go on below.
bool AreItemTitles(const TextRows& lines) {
  constexpr int kLeastGaps = 6;
  // Needs a first line; the caller has made sure of two.
  const float character = lines.front().char_width;
  const CJXQDFLR_RangeList& titles = lines.front().cross_extents;
  // All lines below the titles are united, so a gap among them is one that none of their text
  // enters.
  const CJXQDFLR_RangeList items = UniteExtents(std::span(lines).subspan(1));
  int gaps = 0, shared = 0;
  for (const RangeGap& gap : Gaps(titles)) {
    if (gap.Padded(character) <= character) continue;
    ++gaps;
    shared += std::ranges::any_of(GapsMeeting(items, gap.range), [&](const RangeGap& below) {
      // With characters 8 wide, a gap below must share more than 2 with the one between the
      // titles.
      return below.range.Intersection(gap.range).Length() > 0.25f * character;
    });
  }
  return gaps >= kLeastGaps && shared >= kLeastGaps;
}

}  // namespace

void SplitRowsForInvoiceForm(Fill& fill, const Area& table) {
  // A row line added earlier means that the rows are already dealt with. Two column lines are just
  // the sides: in such a form no column runs through all rows.
  if (HasAddedLineInside(fill, kRowLines, table.box()) || table.Height() > table.Width() ||
      table.Lines(kColumnLines).size() != 2) {
    return;
  }
  const std::vector<Area> rows = table.Rows();
  if (rows.size() < 4 ||
      std::ranges::any_of(rows, [](const Area& row) { return row.Columns().size() < 2; }) ||
      !HeaderHasTaxNumber(rows.front())) {
    return;
  }
  // In the standard form only the second row leaves out lines; the others are single rows and must
  // stay whole.
  if (IsStandardInvoice(rows)) return SplitItems(fill, rows[1]);
  for (size_t i = 1; i < rows.size(); ++i) {
    if (rows[i].Columns().size() < 2) return;
    // Lines of text are the second choice, for rows whose first column gives no rulings.
    if (!AddRowRulingsFromFirstColumn(fill, rows[i])) InsertRowSeparatorsByTextLines(fill, rows[i], true);
  }
}

// Handles the form whose item row has no column lines at all, while each other row has some. The
// titles are first cut off as a row, and then the rest is filled as a grid.
void SplitInvoiceItemRows(Fill& fill, const Area& table) {
  if (HasAddedLineInside(fill, kRowLines, table.box()) || table.Lines(kColumnLines).size() != 2) return;
  const std::vector<Area> rows = table.Rows();
  if (rows.size() < 2) return;
  for (const Area& row : rows) {
    const size_t lines = row.Lines(kColumnLines).size();
    // Compares addresses to pick out the second row, which works because the loop refers to the
    // elements themselves.
    if (&row == &rows[1] ? lines != 2 : lines < 3) return;
  }
  const std::vector<Area> header = rows.front().Columns();
  if (header.size() != 4 || FindTaxNumber(header[1], /*at_start=*/false) != Found::kYes ||
      FindTaxNumber(header[3], /*at_start=*/false) != Found::kYes) {
    return;
  }
  const Area& items = rows[1];
  const TextRows& lines = items.Text();
  if (lines.size() < 2 || !AreItemTitles(lines)) return;
  // Halfway between the bottom of the titles and the top of the next line: 700 and 690 give 695.
  const float place = (lines[0].extent.lo + lines[1].extent.hi) / 2;
  // Without the line below the titles the grid is not filled, since its columns were judged from
  // that division.
  if (AddLineAt(fill, kRowLines, place, items.Span(Axis::X), "titles of the items")) FillGrid(fill, items);
}

}  // namespace layout
