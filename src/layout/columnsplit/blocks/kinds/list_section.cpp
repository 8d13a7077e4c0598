/*
 * Decides whether the lines over a band form a list set like a table, and describes the columns of
 * such a list. Columns are sought first, then each line becomes a row with one cell for each
 * column, and the rows are grouped into items down the page. The grouping holds only if the index
 * ranges of the content agree with it and the column edges are straight. Items are spans into the
 * stored rows, so the rows must be complete, and stay unchanged, once items are assigned. A failed
 * test ends in an empty result.
 */
#include "layout/columnsplit/blocks/kinds/list_section.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// One or two narrow columns of labels, then a wide one; nothing otherwise.
std::optional<CJXQDFLR_RangeList> FindListColumns(const ColumnContext& context,
                                                  std::span<const ColumnTextLine> lines) {
  CJXQDFLR_RangeList phrases, broken;
  for (const ColumnTextLine& line : lines) {
    phrases.AddAll(GetLinePhraseSegments(context, line));
    // Only lines that fail this test add their pieces. United with the phrases these can bridge
    // the space between columns, so the union is given up for the phrases alone when it leaves
    // fewer than two columns.
    if (!LineHasRObjSucInlineGap(context, line)) broken.AddAll(GetLinePieces(context, line));
  }
  CJXQDFLR_RangeList columns = UniteRangeLists(phrases, broken);
  if (columns.Count() < 2) columns = phrases;
  if (columns.Count() != 2 && columns.Count() != 3) return std::nullopt;

  // With one label column the first limit already leaves the body two thirds of the width, so the
  // second limit matters for two label columns. Widths of 50, 50 and 100 pass the first, as 2 * 50
  // is not above 100, but fail the second, as 100 is below 0.6 * 200 = 120.
  const float body = columns.Back().Length();
  for (int i = 0; i + 1 < columns.Count(); ++i) {
    if (2 * columns.At(i).Length() > body) return std::nullopt;
  }
  if (body < 0.6f * columns.TotalLength()) return std::nullopt;
  return columns;
}

// The lines as rows of cells, and the items that they form.
class ListTable {
 public:
  ListTable(const ColumnContext& context, std::span<const ColumnTextLine> lines,
            const CJXQDFLR_RangeList& columns)
      : context_(context), column_count_(columns.Count()) {
    for (const ColumnTextLine& line : lines) {
      Row& row = rows_.emplace_back();
      for (const CJXQDFLR_FloatRange& column : columns) {
        // A column without text in this line still gets a blank item, so a cell's position is its
        // column number in each row and the last cell is the wide column.
        row.cells.push_back(MergeLineItemsInSpan(line, column).value_or(LineItem{}));
        row.extent.Union(row.cells.back().profile.Extent());
      }
    }
  }

  // False unless there are several, written one after the other.
  bool FindItems(const CJXQDFLR_FloatRange& band) {
    // AssignRows appends to the stored items and does not clear them, so this runs once for a
    // table. The editions differ in how they join what GrowItems has left apart.
    CJXQDFLR_RangeList items = GrowItems(band);
    if (context_.edition() == Edition::Full) {
      JoinFlowingRows(items);
    } else {
      JoinGroupedItems(items);
    }
    if (items.Count() < 2) return false;
    AssignRows(items);
    return AreItemsInOrder();
  }

  std::vector<ListSectionColumn> DescribeColumns() const {
    std::vector<ListSectionColumn> columns(column_count_);
    for (const std::span<const Row> item : items_) {
      for (int column = 0; column < column_count_; ++column) {
        // One item with text in two or more of its rows is enough to set the flag for the column.
        columns[column].has_multi_cell_item |= std::ranges::count_if(item, [&](const Row& row) {
                                                 return !row.cells[column].profile.IsEmpty();
                                               }) > 1;
        columns[column].has_punctuation |= std::ranges::any_of(
            item, [&](const Row& row) { return IsCjkClosingOrSeparatorText(row.cells[column].text); });
      }
    }
    return columns;
  }

 private:
  struct Row {
    // A row opens an item only with text in the wide column and a label beside it. Dropping the
    // last cell relies on there being at least one, which the two or three columns of
    // FindListColumns ensure.
    bool StartsItem() const {
      return cells.back().extent.IsValid() &&
             std::any_of(cells.begin(), cells.end() - 1,
                         [](const LineItem& label) { return label.extent.HasLength(); });
    }

    std::vector<LineItem> cells;
    CJXQDFLR_FloatRange extent;
  };

  // The bands of the region, united from each labelled row down to the next.
  CJXQDFLR_RangeList GrowItems(const CJXQDFLR_FloatRange& band) {
    const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context_, Axis::Y);
    CJXQDFLR_RangeList items = RangesMeeting(bands, band);
    if (items.Count() < 2) return items;
    CJXQDFLR_FloatRange item;
    for (const Row& row : rows_) {
      // Rows that do not open an item extend the current one. Those before the first labelled row
      // are gathered too, and form an item of their own.
      if (!row.StartsItem()) {
        item.Union(row.extent);
        continue;
      }
      // The previous item is stretched to where the bands of the new row begin, so that the space
      // between them does not remain as a gap inside an item, and is then widened to whole bands.
      if (item.IsValid()) {
        const CJXQDFLR_FloatRange next = RangeListSpanOverlapping(bands, row.extent);
        items.InsertRange(RangeListSpanOverlapping(bands, item.United(FloatRangeGapBetween(item, next))));
      }
      item = row.extent;
    }
    // No labelled row follows to close the last item, so it is drawn out to the last band.
    if (item.HasLength()) items.InsertRange(item.United(bands.Back()));
    return items;
  }

  // Rows in which the text of a cell reads on belong to one item.
  void JoinFlowingRows(CJXQDFLR_RangeList& items) {
    CJXQDFLR_RangeList joined;
    for (size_t i = 1; i < rows_.size(); ++i) {
      const Row &above = rows_[i - 1], &below = rows_[i];
      // Both rows lie in one item already when it contains the gap between them. For other
      // neighbours a single column that reads on is enough to join the rows.
      if (items.ContainsRange(FloatRangeGapBetween(above.extent, below.extent))) continue;
      for (int column = 0; column < column_count_; ++column) {
        if (AreRangesJoinedInFlow(context_, above.cells[column].index_range,
                                  below.cells[column].index_range)) {
          joined.InsertRange(above.extent.United(below.extent));
          break;
        }
      }
    }
    items.AddAll(joined);
  }

  void JoinGroupedItems(CJXQDFLR_RangeList& items) {
    // The gap numbers are collected first and merged in one call, since merging within the loop
    // would shift the numbers of the gaps still to come.
    std::vector<int> closed;
    for (int i = 0; i < items.GapCount(); ++i) {
      if (WereWrittenAsGroup(context_, items.GapAt(i))) closed.push_back(i);
    }
    RangeListMergeAtGaps(items, closed);
  }

  void AssignRows(const CJXQDFLR_RangeList& items) {
    // The row index only moves forward, so items and rows must both run from the high end of the
    // axis to the low one. For an item from 40 to 60, a row from 62 to 70 is passed over, one from
    // 45 to 55 is taken, and one from 30 to 38 ends the item.
    size_t row = 0;
    for (const CJXQDFLR_FloatRange& item : items) {
      while (row < rows_.size() && !(rows_[row].extent.lo < item.hi)) ++row;  // above the item
      const size_t first = row;
      while (row < rows_.size() && rows_[row].extent.hi > item.lo) ++row;
      items_.push_back(std::span(rows_).subspan(first, row - first));
    }
  }

  bool AreItemsInOrder() const {
    // An item without any content indices fails the table. Otherwise at least half of the items
    // must be joined within themselves, so 3 of 5, and at least one must be joined to the item
    // before it.
    size_t written_at_once = 0;
    bool has_joined_pair = false;
    CJXQDFLR_IntRange previous;
    for (const std::span<const Row> item : items_) {
      CJXQDFLR_IntRangeSet indices;
      for (const Row& row : item) {
        for (const LineItem& cell : row.cells) {
          if (cell.index_range.HasLength()) indices.InsertRange(cell.index_range);
        }
      }
      if (indices.IsEmpty()) return false;
      written_at_once += AreAllJoinedByKnownGaps(context_, indices);
      has_joined_pair |= AreRangesJoinedByKnownGap(context_, previous, indices.Extent());
      previous = indices.Extent();
    }
    return items_.size() >= 2 && 2 * written_at_once >= items_.size() && has_joined_pair;
  }

  const ColumnContext& context_;
  const int column_count_;
  std::vector<Row> rows_;
  std::vector<std::span<const Row>> items_;
};

bool AreColumnsStraight(const ColumnContext& context, const CJXQDFLR_RangeList& columns,
                        const CJXQDFLR_FloatRange& band) {
  // The tolerance grows with the unit but stops at 6: a unit of 8 gives 5.2, a unit of 10 gives 6
  // and not 6.5. Label columns may align at either edge and need a share of three quarters, while
  // the wide column has its own test on phrase segments.
  const float straight = std::min(0.65f * GetContextMinUnit(context), 6.0f);
  for (int i = 0; i + 1 < columns.Count(); ++i) {
    if (LineEdgeAlignRatio(context, columns.At(i), band, Align::StartsOrEnds, straight).Share() < 0.75f) {
      return false;
    }
  }
  return AreLineEdgesAligned(context, columns.Back(), band, ClipToPhraseSegments);
}

}  // namespace

std::vector<ListSectionColumn> ParseListSection(const ColumnContext& context,
                                                const CJXQDFLR_FloatRange& band) {
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, band);
  const std::optional<CJXQDFLR_RangeList> columns = FindListColumns(context, lines);
  if (!columns) return {};
  ListTable table(context, lines, *columns);
  // FindItems must come before DescribeColumns because it fills the items. Without it there would
  // be nothing to look at and the flags would all stay false.
  if (!table.FindItems(band) || !AreColumnsStraight(context, *columns, band)) return {};
  return table.DescribeColumns();
}

}  // namespace layout::ColumnSplit
