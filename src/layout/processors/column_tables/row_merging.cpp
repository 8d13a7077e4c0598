// Joins lines that make up one row of a table, and judges the rows that result.

#include <algorithm>

#include "layout/basics/range_checks.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"
#include "layout/processors/column_tables/lone_texts.h"

namespace layout {
namespace {

// Joins the text of the content below the element from left to right, not in tree order. The sort
// is stable, so pieces that compare equal stay in tree order. Nothing is put between the pieces.
CJXQ_WideString ElementText(const CJXQDFLR_StructureElement& element) {
  ElementList content = GetContentElementsDeep(element);
  std::ranges::stable_sort(content, ElementLeftLess);
  CJXQ_WideString text;
  for (const CJXQDFLR_ContentElement* part : content) text += GetElementText(*part);
  return text;
}

// ---- Several lines of one row

std::map<int, StructureList> MergeCellMaps(const TableRow& upper, const TableRow& lower) {
  // Starts from a copy of the upper row and appends the lower lines, so a cell's list goes on from
  // top to bottom. A column that is filled only below gets a new cell.
  std::map<int, StructureList> cells = upper.cells;
  for (const auto& [column, cell] : lower.cells) {
    StructureList& all = cells[column];
    all.insert(all.end(), cell.begin(), cell.end());
  }
  return cells;
}

// "6.2.1" of "6.2.1 Locks are closed"; empty where no number with a dot comes first.
CJXQ_WideString EntryNumber(const StructureList& cell) {
  // The cell must not be empty. Only its first line is read, so a joined row keeps the number it
  // began with.
  const CJXQ_WideString text = ElementText(*cell.front());
  const auto end = std::ranges::find_if_not(text, [](char32_t c) { return IsUnicodeDigit(c) || c == U'.'; });
  const CJXQ_WideString number(text.begin(), end);
  // "6.2.1 Locks" gives "6.2.1", while "12 Locks" gives "12", which has no dot and counts as no
  // number. A price such as "3.20" does count.
  return number.find(u'.') == number.npos ? CJXQ_WideString() : number;
}

// 6.2.2 below 6.2.1 opens an entry of its own, even if few of its cells are filled.
bool IsNextEntry(const TableRow& entry, const TableRow& row) {
  // Numbers are compared within one column. A column that is empty in the entry above has nothing
  // to follow, and a single column with a following number is enough.
  return std::ranges::any_of(row.cells, [&](const auto& cell) {
    const auto above = entry.cells.find(cell.first);
    return above != entry.cells.end() &&
           ColumnSplit::MarkersFollow(EntryNumber(above->second), EntryNumber(cell.second));
  });
}

// Goes through the rows from the top. `joins` is asked about a row and the one above it as it was.
template <class Joins>
void MergeRowsIf(TableRows& rows, Joins joins) {
  TableRows merged;
  for (size_t i = 0; i < rows.size(); ++i) {
    // The two tests look at different rows: `joins` gets the row directly above as it was found,
    // IsNextEntry the joined row, whose first lines carry the entry's number. The test for i == 0
    // has to come first, since there is neither a row above nor a merged one yet.
    if (i == 0 || !joins(rows[i - 1], rows[i]) || IsNextEntry(merged.back(), rows[i])) {
      merged.push_back(rows[i]);
      continue;
    }
    merged.back().cells = MergeCellMaps(merged.back(), rows[i]);
    // The band grows downwards only; its upper end stays that of the first row joined.
    merged.back().band.lo = rows[i].band.lo;
  }
  rows = std::move(merged);
}

// In the second of two columns: it belongs to the person above.
bool IsLonePhoneNumberRow(const TableRow& row, const StructureList& columns) {
  // With two columns and one filled cell that isn't in column 0, the cell must be in the second.
  // It has to hold a single line.
  if (columns.size() != 2 || row.cells.size() != 1 || row.cells.begin()->first == 0 ||
      row.cells.begin()->second.size() != 1) {
    return false;
  }
  const CJXQ_WideString text = ElementText(*row.cells.begin()->second.front());
  // The length is tested first, so an empty text is not indexed. "1234567" passes, "2345678" and
  // "123456" do not.
  return (text.size() == 7 || text.size() == 11) && text[0] == u'1' && IsAllDigitsText(text);
}

// Tests the joined cells, not the rows. With lines A1 and A2 in the first column and B1 and B2 in
// the second, the order is tested within A1 A2 and within B1 B2, and then from the first cell to
// the second.
bool ContinuesRowAbove(const TableRow& upper, const TableRow& lower) {
  // Rows without a common column would give cells that are just the old ones, and nothing would
  // show that one continues the other.
  const bool shares_column =
      std::ranges::any_of(lower.cells, [&](const auto& cell) { return upper.cells.contains(cell.first); });
  if (!shares_column) return false;
  std::vector<StructureList> cells;
  for (auto& [column, cell] : MergeCellMaps(upper, lower)) {
    if (!ItemsFollowContentOrder(cell, RangeEndReachesAndCovered)) return false;
    cells.push_back(cell);
  }
  // The map is sorted by column, so the cells are compared from left to right.
  return CellListsFollowContentOrder(cells, RangeEndReaches);
}

// A row has to have fewer cells than this to be joined: fewer than 4 of 4 columns, 4 of 6, 7 of 9
// or 5 of 10. The limit is at most the number of columns, so a row with all cells filled stays by
// itself.
size_t SparseLimit(size_t columns) {
  if (columns < 5) return columns;
  return columns < 10 ? columns * 8 / 10 : columns / 2;
}

// The text above it reaches nearly from side to side of the column, so that it may have been wrapped.
bool FillsColumn(const StructureList& cell_above, const CJXQDFLR_StructureElement& column) {
  const float width = BoxOf(cell_above).Width();
  return std::fabs(BoxOf(column).Width() - width) <= MeanLineThickness(cell_above);
}

// ---- Is it a table?

// Above these sizes columns are as wide as those of running text.
bool HasWideColumns(const StructureSpan columns, float region_width, float line_height) {
  constexpr float kWideRegion = 700.8f, kUsualRegion = 584;  // points
  const bool is_wide_region = region_width > kWideRegion;
  const size_t most_columns = is_wide_region ? 6 : 4;
  // More columns than this are taken as narrow without measuring them.
  if (columns.size() > most_columns) return false;
  float least = std::numeric_limits<float>::max(), most = 0, sum = 0;
  for (const CJXQDFLR_StructureElement* column : columns) {
    const float width = BoxOf(*column).Width();
    least = std::min(least, width);
    most = std::max(most, width);
    sum += width;
  }
  const float part = 6 / static_cast<float>(most_columns + 2);
  const float scale = is_wide_region ? kUsualRegion / region_width : 1;
  const float limit = std::min(scale * std::max({0.2f * region_width * part, 100.0f, 0.3f * part * sum}),
                               std::max(12 * line_height, 85.0f));
  // Uneven columns are judged by the narrowest, nearly equal ones by the widest. Columns of 60 and
  // 200 with a limit of 120 are not wide, since 60 is what counts.
  return (least / most < 0.8f ? least : most) >= limit;
}

// The painted ground of a figure that holds the set.
const CJXQDFLR_StructureElement* FindFigureBackgroundBlock(const CJXQDFLR_StructureElement& set) {
  const CJXQDFLR_StructureElement* const group = set.GetOwner();
  if (!group || !group->Is(StructureType::kGroup) || !HasCode(*group, attr::kLRMode, LRMode::kBackground))
    return nullptr;
  // The ground is a sibling of the set, not its parent: both stand in the background group. The
  // first fitting figure is taken.
  for (const CJXQDFLR_StructureElement* child : Children(*group)) {
    if (child->Is(StructureType::kFigure) && HasCode(*child, attr::kDecoration, Decoration::kFigure) &&
        BoxOf(*child).Contains(BoxOf(set))) {
      return child;
    }
  }
  return nullptr;
}

// Three or four rows of several lines each, with much room around them on a ground.
bool IsTextOnFigure(const CJXQDFLR_StructureElement& set, const TableRows& rows, float line_height) {
  const float tolerance = std::max(0.35f * line_height, 2.5f);
  const auto is_one_line = [&](const TableRow& row) {
    return std::fabs(row.band.Length() - line_height) <= tolerance;
  };
  if (rows.size() < 3 || rows.size() > 4 || std::ranges::any_of(rows, is_one_line)) return false;
  const CJXQDFLR_StructureElement* const ground = FindFigureBackgroundBlock(set);
  if (!ground) return false;
  const CJXQDFLR_Rect outer = BoxOf(*ground), inner = BoxOf(set);
  return outer.Height() - inner.Height() >= std::max(4 * line_height, 40.0f) &&
         outer.Width() - inner.Width() >= std::max(2 * line_height, 20.0f);
}

// Puts the lines of the row in one list, cell after cell from the left, and asks whether they were
// painted in that order. ContinuesRowAbove asks the same of lines below each other.
bool IsPaintedAsRow(const TableRow& row) {
  StructureList elements;
  for (const auto& [column, cell] : row.cells) elements.insert(elements.end(), cell.begin(), cell.end());
  return ItemsFollowContentOrder(elements, RangeEndSpanCovered);
}

// Looks at the last character of an element's last piece of content, so a sentence that ends
// inside the element is not noticed. An element that ends in something other than text is passed
// over.
bool HasSentenceEnd(const TableRow& row) {
  constexpr std::u16string_view kEnds = u"\u3002\uFF12\uFF61";
  return std::ranges::any_of(row.cells, [&](const auto& cell) {
    return std::ranges::any_of(cell.second, [&](const CJXQDFLR_StructureElement* element) {
      const ElementList content = GetContentElementsDeep(*element);
      if (content.empty() || !content.back()->IsText()) return false;
      const CJXQ_WideString text = GetElementText(*content.back());
      return !text.empty() && kEnds.find(text.back()) != kEnds.npos;
    });
  });
}

// Far apart, and painted from the lower one up.
bool ArePaintedUpwards(const TableRow& upper, const TableRow& lower, float line_height) {
  if (!(upper.band.lo - lower.band.hi > std::max(3 * line_height, 40.0f))) return false;
  const CJXQDFLR_IntRange above = ContentIndexRangeOfRow(upper), below = ContentIndexRangeOfRow(lower);
  // The lower row must have been finished before the upper one began; rows whose painting is
  // interleaved do not count.
  return above.IsValid() && below.IsValid() && below.begin < above.begin && above.begin >= below.end;
}

}  // namespace

// A lone number in the second column is left out here whatever the painting order, and is left to
// MergeSparseRows, which joins it if that column is filled above. The lone texts are gathered from
// the rows before joining, the same rows that the test is asked about.
void MergeContinuationRows(TableRows& rows, const StructureList& columns) {
  const LoneTexts lone_texts(rows);
  MergeRowsIf(rows, [&](const TableRow& upper, const TableRow& lower) {
    return !IsLonePhoneNumberRow(lower, columns) && ContinuesRowAbove(upper, lower) &&
           !lone_texts.StandForThemselves(upper, lower);
  });
}

// Needs at least one column, and bounds that go one past the last column. `columns` and the keys
// of the cells share the same index.
void MergeSparseRows(TableRows& rows, const StructureList& columns, const std::vector<float>& column_bounds) {
  const size_t limit = SparseLimit(columns.size());
  const CJXQDFLR_FloatRange first = BoxOf(*columns.front()).Horizontal();
  MergeRowsIf(rows, [&](const TableRow& upper, const TableRow& lower) {
    const auto is_below_cell = [&](const auto& cell) { return upper.cells.contains(cell.first); };
    if (lower.cells.size() >= limit || !std::ranges::all_of(lower.cells, is_below_cell)) return false;
    // A row without cells passes the test above, since there is nothing to fail it. It must be
    // joined here, because the next line reads its first cell.
    if (IsLonePhoneNumberRow(lower, columns) || lower.cells.empty()) return true;
    const int column = lower.cells.begin()->first;
    // When the leftmost cell is not in the first column, the row has no beginning of its own and
    // is joined at once. Otherwise it may be a new row, and the stricter test below decides.
    if (!CJXQDFLR_FloatRange{column_bounds[column], column_bounds[column + 1]}.Contains(first)) return true;
    // Every text above must look wrapped, and the row must be emptier than the one above or very
    // sparse. With 12 columns, 3 cells below 3 others pass since 3 < 3.6, but 4 below 4 do not.
    return std::ranges::all_of(lower.cells,
                               [&](const auto& cell) {
                                 return FillsColumn(upper.cells.at(cell.first), *columns[cell.first]);
                               }) &&
           (upper.cells.size() > lower.cells.size() ||
            static_cast<float>(lower.cells.size()) < 0.3f * static_cast<float>(columns.size()));
  });
}

bool IsPlausibleTableGrid(const CJXQDFLR_StructureElement& set, const TableRows& rows, float line_height) {
  constexpr float kMostRows = 0.66f;
  const CJXQDFLR_StructureElement* const section = ClimbToSectionLevel(set);
  if (rows.empty() || !section || !BoxOf(*section).HasArea() || !BoxOf(set).HasArea()) return false;
  // Narrow columns are accepted here without a look at the painting order or at sentence ends.
  if (!HasWideColumns(Children(set), BoxOf(*section).Width(), line_height) &&
      !IsTextOnFigure(set, rows, line_height)) {
    return true;
  }
  // Only the painting order tells rows from running text.
  const auto painted = std::ranges::count_if(rows, IsPaintedAsRow);
  // Of three rows two must be painted as rows, of four rows three. One sentence end in any row
  // outweighs that.
  if (painted == 0 || static_cast<float>(painted) < kMostRows * static_cast<float>(rows.size()) ||
      std::ranges::any_of(rows, HasSentenceEnd)) {
    return false;
  }
  // Just two or three rows in at most two columns are left for the last test, where a single pair
  // painted upwards rejects the grid.
  if (rows.size() > 3 || rows.size() < 2 || Children(set).size() > 2) return true;
  return std::ranges::adjacent_find(rows, [&](const TableRow& upper, const TableRow& lower) {
           return ArePaintedUpwards(upper, lower, line_height);
         }) == rows.end();
}

bool CellHasNoStackedLabels(const StructureList& cell) {
  constexpr float kInLine = 2;  // points
  if (cell.size() < 2) return true;
  std::optional<CJXQDFLR_FloatRange> previous;
  for (const CJXQDFLR_StructureElement* element : cell) {
    const CJXQ_WideString text = ElementText(*element);
    // A colon at the very start does not make a label, so the search begins at the second
    // character. The size test keeps begin() + 1 within the text.
    const bool has_colon =
        text.size() > 1 && std::any_of(text.begin() + 1, text.end(),
                                       [](char16_t character) { return IsBasicColonChar(character); });
    if (!has_colon ||
        !MatchesFieldLabelWord(text, element->GetRecognizeContext().edition(), WideStringStartsWith))
      continue;
    const CJXQDFLR_FloatRange extent = BoxOf(*element).Horizontal();
    // Lines that are no labels leave `previous` as it is, so two labels are compared even with
    // other text between them. Labels that start at 50 and 51.5 are stacked; if the second starts
    // at 80, the third is compared with 80.
    if (previous && RangesWithinDistance(*previous, extent, kInLine, Align::Starts)) return false;
    previous = extent;
  }
  return true;
}

}  // namespace layout
