/*
 * Checks with small tables whether rows agree on their columns and whether gaps lie where a
 * separator may stand. Most tables are typed as lines of text, which become one list of ranges for
 * each row; where exact limits matter the ranges are written out. The union of some rows often
 * serves as the columns of the whole table, so which rows go into it decides the result. Many
 * checks come in pairs that differ in one detail, to show what tips the answer.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/fill/gaps/column_agreement.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/gaps/row_pairs.h"
#include "layout/generators/tables/fill/gaps/separator_agreement.h"
#include "testing/typed_rows.h"

namespace layout {
namespace {

using test::kTypedWidth;

// Keeps only what each typed line covers from left to right, in the order of the lines, since the
// checks ask for nothing else.
std::vector<CJXQDFLR_RangeList> TypedLists(const std::vector<std::string_view>& lines) {
  std::vector<CJXQDFLR_RangeList> lists;
  for (const TableGridBand& row : test::TypedRows(lines)) lists.push_back(row.cross_extents);
  return lists;
}

TEST(ColumnAgreement, TellsColumnsFromText) {
  struct Case {
    const char* what;
    std::vector<std::string_view> rows;
    bool agree;
  };
  // Text across all columns contradicts the other rows, and two rows are too few to prove anything
  // even if they agree. Both functions must answer alike.
  const Case cases[] = {
      {"three columns", {"Name    Price   Stock", "Miller     12       7", "Smith       9      11"}, true},
      {"text over all", {"Name    Price   Stock", "no such thing in here", "Smith       9      11"}, false},
      {"two rows", {"Name    Price   Stock", "Miller     12       7"}, false},
  };
  for (const Case& c : cases) {
    const std::vector<CJXQDFLR_RangeList> rows = TypedLists(c.rows);
    std::vector<int> counts;
    for (const CJXQDFLR_RangeList& row : rows) counts.push_back(row.Count());
    EXPECT_EQ(AreRowListsColumnConsistent(UnionOf(rows), rows, counts), c.agree) << c.what;
    // No row is marked as complete, so the agreement has to come from the pieces themselves.
    EXPECT_EQ(RowsShareDivisionAfterMerge(rows, std::vector<bool>(rows.size()), kTypedWidth), c.agree)
        << c.what;
  }
}

TEST(ColumnAgreement, ATitleOverTwoColumnsLeavesTheOthers) {
  const auto rows =
      TypedLists({"Region    Sales in years", "          2020      2021", "North       12         9"});
  // The title is left out because its words stand in the gap between 2020 and 2021 and would spoil
  // it. The two lower rows give three columns, and only the title has fewer.
  const CJXQDFLR_RangeList whole = UnionOf(std::span(rows).subspan(1));
  ASSERT_EQ(whole.Count(), 3);
  EXPECT_TRUE(InnerRowsUnionMatchesDivision(whole, rows));
  // With the title in the union that gap is gone from the whole as well, so the first row no
  // longer stands out.
  EXPECT_FALSE(InnerRowsUnionMatchesDivision(UnionOf(rows), rows));
  EXPECT_FALSE(RowsMatchFirstAndLastRowColumns(whole, rows)) << "the last row has more columns";
  // The row in the middle may have more columns; the first and the last, with two each, are what
  // has to match.
  EXPECT_TRUE(RowsMatchFirstAndLastRowColumns(
      whole, TypedLists({"Region    Sales in years",  //
                         "North     20   21   22", "South     no numbers yet"})));
}

TEST(ColumnAgreement, FollowsTheFirstRow) {
  const auto rows =
      TypedLists({"Name    Price   Stock", "Miller  12      7", "Smith   9       11", "all sold out by now"});
  const CJXQDFLR_RangeList whole = rows.front();
  // The two rows below the titles already settle it, so the text across the columns comes too late
  // to matter.
  EXPECT_TRUE(RowsFollowFirstRowDivision(whole, rows, std::vector<bool>(4))) << "before the last row";
  const auto late = TypedLists(
      {"Name    Price   Stock", "all sold out by now..", "Miller  12      7", "Smith   9       11"});
  // The same rows in another order: the text now follows the titles directly, and the two matching
  // rows after it do not make up for that. Marking the rows as complete does.
  EXPECT_FALSE(RowsFollowFirstRowDivision(whole, late, std::vector<bool>(4)));
  EXPECT_TRUE(RowsFollowFirstRowDivision(whole, late, std::vector<bool>(4, true)));
}

// Few rows are all compared with each other; of many, neighbours, and each with the first.
TEST(RowPairs, StayFewInLongTables) {
  for (const size_t rows : {3, 500, 20'000}) {
    size_t pairs = 0;
    // The callback counts the pairs and also demands that the smaller index comes first.
    EXPECT_TRUE(AllPairsPass(rows, [&](size_t i, size_t k) { return ++pairs, i < k; }));
    // For 500 rows these are 124,750 pairs. For 20,000 there are 19,999 neighbours and 19,998
    // further pairs with the first row, 39,997 in all; the pair of the first two is counted once.
    EXPECT_EQ(pairs, rows <= 500 ? rows * (rows - 1) / 2 : 2 * rows - 3);
  }
}

TEST(SeparatorAgreement, ClosesGapsThatNoColumnExplains) {
  // The wide space in "New  York" is covered by the names above and below, so it is no column gap,
  // and closing it leaves rows that agree.
  std::vector<CJXQDFLR_RangeList> rows =
      TypedLists({"Name           Price", "New  York         12", "Smith              9"});
  EXPECT_TRUE(ReconcileRowGapsWithSeparators(UnionOf(rows), rows, kTypedWidth));
  // Each row fills the gap of another.
  rows = TypedLists({"aaaa    bbbbbbbbbb  c", "aaaaaaaaaaaa    bbb  ", "aa  bbbbbbbbbbbbbbbbb"});
  // Together these rows leave no gap at all, so there is no separator to which they could be
  // reconciled.
  EXPECT_FALSE(ReconcileRowGapsWithSeparators(UnionOf(rows), rows, kTypedWidth));
}

TEST(SeparatorAgreement, LooksAtTheFirstColumn) {
  const CJXQDFLR_RangeList wide{{0, 500}}, three{{0, 10}, {20, 30}, {40, 50}};
  // The first list spans 50. That is all of the other list in `lists` but a tenth of `wide`, and
  // only then is it sparse. A list on its own has nothing to be measured against.
  const CJXQDFLR_RangeList lists[] = {three, {{0, 50}}}, sparse[] = {three, wide};
  EXPECT_FALSE(IsFirstListSparse(lists, 10));
  EXPECT_TRUE(IsFirstListSparse(sparse, 10));
  EXPECT_FALSE(IsFirstListSparse(std::span(sparse, 1), 10));

  const CJXQDFLR_RangeList header{{0, 100}};
  const std::vector<CJXQDFLR_RangeList> rows(2);
  // The first column takes 20 of the header's 100 here, and 65 in the next call.
  EXPECT_TRUE(CheckFirstColumnPlacement(header, rows, three, {{10, 30}, {60, 90}}, 10));
  EXPECT_FALSE(CheckFirstColumnPlacement(header, rows, three, {{5, 70}, {80, 90}}, 10)) << "too wide";
  // The header fills the column of 100 completely here, but only 30 of it in the next call.
  EXPECT_TRUE(HasDominantContentInWidestColumn(header, {{10, 20}, {30, 40}, {50, 60}}, {{0, 100}}, 10));
  EXPECT_FALSE(HasDominantContentInWidestColumn({{10, 40}}, {{10, 20}, {30, 40}, {50, 60}}, {{0, 100}}, 10));
}

TEST(GapPlaces, AreMeasuredInCharacters) {
  const CJXQDFLR_RangeList numbered{{0, 2}, {3, 100}}, halves{{0, 49}, {50, 100}};
  // 2.5 lies in the gap behind the short first piece of `numbered`, and 49.5 in the gap in the
  // middle of `halves`. Two places at once are refused, although the first alone is accepted.
  const float start[] = {2.5f}, middle[] = {49.5f}, inside[] = {20}, two[] = {2.5f, 49.5f};
  EXPECT_TRUE(IsGapNearListEnd(numbered, start, 1));
  EXPECT_FALSE(IsGapNearListEnd(halves, middle, 1));
  EXPECT_TRUE(IsGapNearListEnd(halves, inside, 1)) << "in no gap";
  EXPECT_FALSE(IsGapNearListEnd(numbered, two, 1));
}

// The place is that in the row, wherever the row lies in the table.
TEST(GapPlaces, CellsAreCentredInTheirRow) {
  struct Case {
    const char* what;
    CJXQDFLR_IntRangeSet cells;
    bool expected;
  };
  // The row has ten cells. From 4 to 6 leaves four free on either side, while 1 to 3 leaves one
  // and seven. The first cell alone and nine of ten cells pass without being centred.
  const Case cases[] = {
      {"middle", {{4, 6}}, true},
      {"two in the middle", {{3, 4}, {6, 7}}, true},
      {"first", {{0, 1}}, true},
      {"left of the middle", {{1, 3}}, false},
      {"two on the left", {{1, 2}, {3, 4}}, false},
      {"nearly all", {{1, 10}}, true},
  };
  for (const int offset : {0, 50}) {
    for (const Case& c : cases) {
      CJXQDFLR_IntRangeSet cells;
      // Cells and row move together: 4 to 6 in 0 to 10 becomes 54 to 56 in 50 to 60, with the same
      // answer expected.
      for (const CJXQDFLR_IntRange& cell : c.cells) cells.Insert({cell.begin + offset, cell.end + offset});
      EXPECT_EQ(IsIndexRangeCentredOrWide({{offset, offset + 10}}, cells, 1, 3, false), c.expected)
          << c.what << " at " << offset;
    }
  }
}

TEST(GapPlaces, TitlesLieOverGaps) {
  const auto rows = TypedLists({"Sales in years   Costs in years", "2020      2021   2020      2021",
                                "2020   2021 2022 2023 2024 2025"});
  // The order of the arguments matters: the blanks between the years fall inside the titles, but
  // the blank between the titles falls inside no year.
  EXPECT_TRUE(DoGapsCutRanges(rows[0], rows[1], kTypedWidth));
  EXPECT_FALSE(DoGapsCutRanges(rows[1], rows[0], kTypedWidth));
  EXPECT_TRUE(AnyGapMidpointCovered(rows[0], rows[1], kTypedWidth, true));
  EXPECT_FALSE(AnyGapMidpointCovered(rows[0], {{0, 400}, {420, 500}}, kTypedWidth, false));
  const int cells[] = {0, 10, 20, 30}, one[] = {1};
  // The bound itself is refused: a length of 80 is not enough, 81 is.
  EXPECT_FALSE(IsSparseIndexPattern(one, cells, {0, 80}, 10));
  EXPECT_TRUE(IsSparseIndexPattern(one, cells, {0, 81}, 10));
}

}  // namespace
}  // namespace layout
