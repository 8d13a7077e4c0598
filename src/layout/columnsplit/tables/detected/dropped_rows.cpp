// What a detected box holds besides its table, above and below it.

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/tables/detected/row_fit.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/columnsplit/tables/row_measures.h"

namespace layout::ColumnSplit {
namespace {

float FontSizeOf(const TextTableRow& row) { return row.line->font_size; }

// Whether the text changes its font between the first two phrases of a row: a label and its value.
bool ChangesFontAfterFirstPhrase(const RowFit& fit, const TextTableRow& row) {
  // Looks up the blank of the line that lies at the first gap between phrases, since the font
  // question is asked by the index of a blank in the line. No such blank counts as no change.
  const int space = RangeListFindOverlappingGap(row.line->item_ranges, row.phrases.GapAt(0));
  return space >= 0 && IsFontDiffInlineGapAt(fit.context, *row.line, space);
}

// ---- A form above or below a long table

struct TableSpan {
  CJXQDFLR_FloatRange extent;
  bool is_tall = false;  // it is most of the table
};

// The two blocks into which a long table falls apart; empty for any other table.
std::vector<TableSpan> FindTableSpans(const RowFit& fit) {
  constexpr int kLong = 20;  // rows
  const TextTable& table = fit.table;
  // The difference of the indices is one less than the number of rows, so a table needs at least
  // 21 rows to be looked at.
  if (table.last_row - table.first_row < kLong) return {};
  const std::span rows = std::span(fit.rows).subspan(table.first_row, table.last_row - table.first_row + 1);
  const CJXQDFLR_RangeList blocks = FindRowBlocks(fit.context, rows);
  if (blocks.Count() != 2) return {};
  std::vector<TableSpan> spans;
  for (const CJXQDFLR_FloatRange& block : blocks) {
    // One block that is too low makes the whole split void. With a unit of 12 a block must be at
    // least 36 high, with a unit of 10 or less at least 30.
    if (block.Length() < std::max(3 * fit.unit, 30.0f)) return {};
    spans.push_back({block, block.Length() > 0.7f * table.extent.Length()});
  }
  // Without a block of more than 0.7 of the height, say 420 of 600, it is unclear which one is the
  // table, and the split is not used.
  return std::ranges::any_of(spans, &TableSpan::is_tall) ? spans : std::vector<TableSpan>{};
}

// Labels with colons, some of which run across the blanks between columns.
bool HoldsKeysAndValues(const RowFit& fit, const CJXQDFLR_FloatRange& band) {
  const std::span<const TextTableRow> rows = CollectLineRecordsInSpan(fit.context, band);
  if (rows.size() < 2) return false;
  CJXQDFLR_RangeList phrases;
  // The phrases of all rows are merged, so a blank between columns counts as covered even if
  // different rows cover different blanks.
  for (const TextTableRow& row : rows) phrases.AddAll(row.phrases);
  int covered = 0;
  for (int gap = 0; gap < fit.columns().GapCount(); ++gap) {
    covered += RangeNearList(fit.columns().GapAt(gap), phrases, 2);
  }
  // With 6 or 7 columns three covered blanks are enough, with 8 it takes four. Colons must also be
  // found in more than 0.8 of the items.
  return covered >= std::max(3, fit.columns().Count() / 2) &&
         ShareOfLineItemsMatching(fit.context, band, fit.width(), HasBasicColonText) > 0.8f;
}

// ---- Titles

// Two headings, each over one half of the columns.
bool HeadsTwoGroups(const RowFit& fit, const TextTableRow& row) {
  const int columns = fit.columns().Count();
  if (row.phrases.Count() != 2 || columns < 3 || columns > 4) return false;
  // Narrow blanks are closed to join neighbouring columns. With a unit of 10, blanks up to 5.5
  // vanish, and the one that remains between the two groups must be at least 50 wide.
  const CJXQDFLR_RangeList groups = RangeListCopyClosingGaps(fit.columns(), std::min(0.8f * fit.unit, 5.5f));
  return groups.Count() == 2 && groups.GapAt(0).Length() >= std::max(5 * fit.unit, 40.0f) &&
         RangeListsMatchAll(row.phrases, groups, std::min(0.5f * fit.unit, 4.0f), Align::Starts);
}

// "Table 3      in thousands"
bool IsTitleInTwoParts(const RowFit& fit, const TextTableRow& row) {
  if (row.phrases.Count() != 2 ||
      row.phrases.ExtremeLength(Extreme::kLargest) > std::max(20 * FontSizeOf(row), 200.0f)) {
    return false;
  }
  // Standing over the first column is enough. A row that reaches only the last column must also
  // change its font, or it could be a row with values at the right.
  return row.phrase_extent.Intersects(fit.columns().Front()) ||
         (row.phrase_extent.Intersects(fit.columns().Back()) && ChangesFontAfterFirstPhrase(fit, row));
}

// ---- Lines that are unlike the rows of the table

// The font size of most rows, in a long table.
std::optional<float> DominantLineSize(const RowFit& fit) {
  constexpr int kLong = 18;  // rows
  const TextTable& table = fit.table;
  if (table.last_row - table.first_row <= kLong) return {};
  std::vector<float> sizes;
  for (int i = table.first_row; i <= table.last_row; ++i) sizes.push_back(FontSizeOf(fit.rows[i]));
  // Sizes within 0.1 of each other are put together, and a cluster needs a share of 0.7 to speak
  // for the table. The size returned is that of the first row in this cluster.
  const std::vector<int> clusters = ValueClusterAssign(sizes, 0.1f);
  const std::optional<int> most = ValueClusterDominant(clusters, 0.7f);
  if (!most) return {};
  return sizes[std::ranges::find(clusters, *most) - clusters.begin()];
}

// Whether the line is a headline, or small print, by its size.
bool IsLineOfOtherSize(const RowFit& fit, const TextTableRow& row, float usual) {
  constexpr float kOtherSize = 3, kLarger = 1.5f, kSmaller = 0.9f, kEqual = 0.1f;  // points
  const float larger = FontSizeOf(row) - usual;
  // With a usual size of 10, a line of 13.5 is unlike the rows without further question, one of 12
  // depends on the row looked up below, and one of 9 on its columns and its place.
  if (std::fabs(larger) > kOtherSize) return true;
  if (larger > kLarger) {
    // The next row of the usual size, or the fifth.
    const TextTableRow* next = row.next;
    const auto is_usual = [&] { return std::fabs(FontSizeOf(*next) - usual) <= kEqual; };
    for (int passed = 0; next && passed < 4 && !is_usual(); ++passed) next = next->next;
    // A row of the usual size must have two phrases to count as part of the table. If the search
    // stopped at the fifth row without finding the size, that row is taken whatever its phrases.
    // The larger line must stand clear of it sideways.
    if (next && (!is_usual() || next->phrases.Count() >= 2) &&
        !row.phrase_extent.Intersects(next->phrase_extent)) {
      return true;
    }
  }
  // Small print must fail as a row of the table and stand centred on it; otherwise it may be a row
  // in smaller type.
  return larger < -kSmaller && !IsLineTableRow(row, fit.columns(), fit.table) &&
         RangesWithinDistance(row.phrase_extent, fit.width(), std::min(usual, 10.0f), Align::Centres);
}

bool IsNoteLikeFirstLine(const RowFit& fit, const TextTableRow& row) {
  const CJXQDFLR_RangeList& columns = fit.columns();
  if (row.phrases.Count() >= 3 &&
      row.phrases.Back().Length() > 2 * columns.ExtremeLength(Extreme::kLargest) &&
      ChangesFontAfterFirstPhrase(fit, row)) {
    return true;
  }
  // A title in the middle, above a row that has the outer columns.
  if (columns.Count() < 6 || !row.next ||
      !RangesWithinDistance(fit.width(), row.phrase_extent, std::min(2 * FontSizeOf(row), 13.0f),
                            Align::Centres)) {
    return false;
  }
  // With `false` this asks that neither outer column is touched, not merely that one of them is
  // missed.
  const auto reaches_both = [&](const CJXQDFLR_FloatRange& extent, bool reaches) {
    return RangesOverlap(extent, columns.Front()) == reaches &&
           RangesOverlap(extent, columns.Back()) == reaches;
  };
  return reaches_both(row.phrase_extent, false) && reaches_both(row.next->phrase_extent, true);
}

bool IsNoteLikeLastLine(const RowFit& fit, const TextTableRow& row) {
  constexpr float kTouching = 1.5f;  // points
  if (row.phrases.Count() != 2) return false;
  const CJXQDFLR_RangeList& columns = fit.columns();
  const float size = FontSizeOf(row);
  // A mark no wider than the type, then a long text in a table whose first column is wide too. At
  // 12 points, wide means more than 240.
  if (columns.Count() == 2) {  // "*  before taxes, and without the islands"
    const float wide = std::max(20 * size, 200.0f);
    return row.phrases.Front().Length() < std::min(size, 10.0f) && row.phrases.Back().Length() > wide &&
           columns.Front().Length() > wide && !row.line->items.empty() &&
           row.line->items.front().FirstChar() == u'*';
  }
  // A legend such as "x =" directly below a line of one phrase. The first phrase has to end with
  // the equals sign.
  if (columns.Count() < 4 || !row.previous || row.previous->phrases.Count() != 1 ||
      !(LineRecordGap(row, *row.previous, MeasureFrom::kRules) < kTouching)) {
    return false;
  }
  const std::span<const LineItem> items = ItemsOver(*row.line, row.phrases.Front());
  return !items.empty() && items.front().LastChar() == u'=';
}

// Walks down from the top and stops at the first line that passes as a row and is not like a note.
// Lines dropped for their size are not limited, but more than one dropped for its content leaves
// the table as it was. With a usual size of 10, a headline of 14 and one line of text move the
// edge by two rows; a second line of text would undo both.
bool DropStrayRowsAbove(RowFit& fit) {
  constexpr float kSmallestText = 5, kLargestText = 20;  // in points
  const std::optional<float> usual = DominantLineSize(fit);
  const bool knows_size = usual && *usual >= kSmallestText && *usual <= kLargestText;
  int dropped = 0, dropped_by_content = 0;
  for (int i = fit.table.first_row; i <= fit.table.last_row; ++i, ++dropped) {
    const TextTableRow& row = fit.rows[i];
    if (knows_size && IsLineOfOtherSize(fit, row, *usual)) continue;
    const bool is_row = row.phrases.Count() > 2 || IsLineTableRow(row, fit.columns(), fit.table);
    if (is_row && !IsNoteLikeFirstLine(fit, row)) break;
    ++dropped_by_content;
  }
  return dropped_by_content <= 1 && fit.MoveEdge(TableEdge::kTop, -dropped);
}

// Whether a full row fills a strip of the region by itself, or with full rows above it.
bool EndsStripOfFullRows(const RowFit& fit, const TextTableRow& row) {
  const int columns = fit.columns().Count();
  if (row.phrases.Count() < columns) return false;
  const CJXQDFLR_RangeList& strips = GapContextRangesForAxis(fit.context, Axis::Y);
  const int strip = RangeListFindOverlapping(strips, row.extent, /*first=*/false);
  if (strip < 0) return false;
  const auto is_in_strip = [&](const TextTableRow& other) {
    return other.extent.Intersects(strips.At(strip));
  };
  // Just the two neighbours are looked at: the row above must be full and in the same strip, the
  // row below outside it. A missing neighbour is no obstacle.
  return (!row.previous || (row.previous->phrases.Count() == columns && is_in_strip(*row.previous))) &&
         (!row.next || !is_in_strip(*row.next));
}

bool DropStrayRowsBelow(RowFit& fit) {
  int dropped = 0, single_phrases = 0;
  for (int i = fit.table.last_row; i >= fit.table.first_row; --i, ++dropped) {
    const TextTableRow& row = fit.rows[i];
    // Counted before the test for the end, so the row at which the walk stops is included. From
    // four single phrases on, nothing is dropped.
    single_phrases += row.phrases.Count() == 1;
    // The rule must be in one piece and span the full width of the table. Such a row ends the walk
    // without being asked whether it is a note.
    const bool is_underlined = row.rule && row.phrases.Count() >= 3 && row.rule->profile.Count() == 1 &&
                               row.rule->profile.Front().Contains(fit.width());
    if (is_underlined || EndsStripOfFullRows(fit, row) ||
        ((row.phrases.Count() >= 5 || IsLineTableRow(row, fit.columns(), fit.table)) &&
         !IsNoteLikeLastLine(fit, row))) {
      break;
    }
  }
  return single_phrases < 4 && fit.MoveEdge(TableEdge::kBottom, -dropped);
}

}  // namespace

bool DropKeyValueBlock(RowFit& fit, TableEdge) {
  constexpr int kShort = 10;  // rows
  if (fit.columns().Count() < 6) return false;
  CJXQDFLR_FloatRange kept;
  for (const TableSpan& span : FindTableSpans(fit)) {
    // The tall block is kept whatever it holds; the other one goes if it is a form. For a table
    // that does not fall into two blocks there are no spans, `kept` stays empty and nothing
    // changes.
    if (span.is_tall || !HoldsKeysAndValues(fit, span.extent)) kept.Union(span.extent);
  }
  if (!kept.HasLength()) return false;
  int first = -1, last = -1;
  for (int i = 0; i < std::ssize(fit.rows); ++i) {
    if (!fit.rows[i].extent.Intersects(kept)) continue;
    if (first < 0) first = i;
    last = i;
  }
  // At least 11 rows must remain. If the rows are the same as before, the answer is false, so that
  // the caller is not told of a change.
  if (last - first < kShort || (first == fit.table.first_row && last == fit.table.last_row)) return false;
  fit.SetRows(first, last);
  fit.table.extent = kept;
  return true;
}

bool DropTitles(RowFit& fit, TableEdge) {
  if (fit.columns().Count() < 3) return false;
  int titles = 0;
  // The last row is left out of the walk, so the table cannot be used up by titles. A row that
  // heads two groups of columns ends it too, although its two phrases may look like a title in two
  // parts.
  for (int i = fit.table.first_row; i < fit.table.last_row; ++i, ++titles) {
    const TextTableRow& row = fit.rows[i];
    if (HeadsTwoGroups(fit, row) ||
        (!IsTitleInTwoParts(fit, row) && !IsTableTitleLine(fit.context, *row.line))) {
      break;
    }
  }
  return fit.MoveEdge(TableEdge::kTop, -titles);
}

bool DropSinglePhrases(RowFit& fit, TableEdge edge) {
  // Bounds the walk to the rows of the table, since RowFromEdge is asked here for rows further and
  // further inside.
  const int most = fit.table.last_row - fit.table.first_row + 1;
  int singles = 0;
  while (singles < most && fit.RowFromEdge(edge, -singles)->phrases.Count() == 1) ++singles;
  // The wide column of a list of terms has many lines of its own.
  if (edge == TableEdge::kBottom && singles > 1 && fit.columns().Count() == 2 &&
      fit.columns().Back().Length() > std::max(300.0f, 0.75f * fit.width().Length())) {
    return false;
  }
  return fit.MoveEdge(edge, -singles);
}

bool DropStrayRows(RowFit& fit, TableEdge edge) {
  // The type size is weighed above the table only, rules and strips of full rows below it only.
  return edge == TableEdge::kTop ? DropStrayRowsAbove(fit) : DropStrayRowsBelow(fit);
}

}  // namespace layout::ColumnSplit
