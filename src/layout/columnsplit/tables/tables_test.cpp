/*
 * Checks how tables are built from text and how their rows are judged. Most tests draw a region as
 * lines of text, prepare it and look at the columns, phrases or separators that come out. The last
 * three need no drawing: they set up rows, separators or columns by hand and check plain numbers.
 * Regions that merely resemble a table, such as a table of contents or a list of options, are
 * expected to give nothing.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/tables/found_tables.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/framework/detected_box.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;
using test::TestRegion;

// The text of the line over each column, parted by '|'.
std::string Cells(ColumnContext& region, const TextTable& table, int line) {
  std::string text;
  for (const CJXQDFLR_FloatRange& column : table.columns) {
    // The bar depends on the text so far, so empty cells at the start of a line leave no trace: an
    // empty cell before "7" reads "7", not "|7".
    if (!text.empty()) text += '|';
    text += CollectLineItemsInSpan(region.lines[line], column).UTF8Encode();
  }
  return text;
}

TEST(TextTable, HasTheColumnsThatItsRowsShare) {
  struct Case {
    const char* what;
    std::vector<std::string_view> drawing;
    const char* last_row;  // empty for no table
  };
  // The single line fails because a table needs two rows. The single column fails later: its rows
  // line up, but leave no separator besides the two margins.
  const Case cases[] = {
      {"in line at the left",
       {"Region     first     second", "North      12        15", "South      7         181"},
       "South|7|181"},
      {"numbers in line at the right",
       {"Region     first     second", "North         12         15", "South          7        181"},
       "South|7|181"},
      {"nothing in line", {"one          of these", "   words      is anywhere"}, ""},
      {"a single line", {"Region     first     second"}, ""},
      {"a single column", {"Region", "North", "South"}, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestRegion drawing(c.drawing);
    ColumnContext& region = Prepared(drawing.section());
    const auto table = BuildBorderlessTable(region, Along(region.box, Axis::Y));
    // A missing table reads as an empty text, so one comparison serves both kinds of case.
    EXPECT_EQ(table ? Cells(region, *table, static_cast<int>(region.lines.size()) - 1) : "", c.last_row);
  }
}

TEST(TextTable, JoinsPhrasesOverOneRule) {
  TestRegion drawing({"Sales   by    region        2021", "--------------------        ----",
                      "north   and   west          1234", "south   and   east          5678"});
  ColumnContext& region = Prepared(drawing.section());
  const TextTableRow& head = GetContextCommonANAData(region).rows.front();
  ASSERT_TRUE(head.rule);
  // "Sales by region" stands over the first piece of the rule and "2021" over the second. The line
  // itself still has more phrases, as the next check shows, so it is the rule that joins them.
  EXPECT_EQ(head.phrases.Count(), 2);
  EXPECT_GT(GetLinePhraseSegments(region, *head.line).Count(), 2);
}

// ---- A region that is one table

TEST(WholeRegion, IsATableWhenLinesReadOnAcrossThreeColumns) {
  const std::vector<std::string_view> table = {
      "Region        first        second        third", "North         12           15            18",
      "South         7            181           20", "Islands       3            9             11"};
  struct Case {
    const char* what;
    size_t inner;  // separators between columns
    std::vector<std::string_view> drawing;
    test::RegionOptions options;
  };
  const Case cases[] = {
      {"written in rows", 3, table, {}},
      {"the lite edition", 0, table, {.edition = Edition::Lite}},
      {"written in columns", 0, table, {.order = test::PaintingOrder::kColumnByColumn}},
      {"two columns",
       0,
       {"Region        first", "North         12", "South         7", "West          9"},
       {}},
      {"a table of contents",
       0,
       {"1.1    Introduction                             5",
        "1.2    How it was built                        12",
        "1.3    What we found out                       32"},
       {}},
      {"options",
       0,
       {"A. north      B. south     C. east       D. west",
        "A. red        B. green     C. blue       D. black",
        "A. one        B. two       C. three      D. four"},
       {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestRegion drawing(c.drawing, c.options);
    ColumnContext& region = Prepared(drawing.section());
    EXPECT_EQ(InnerTableCellsOver(region, region.lines[1].extent).size(), c.inner);
  }

  // The same drawing gave three separators above. Here a ruled table that covers the whole region
  // is entered before the first question is asked.
  TestRegion drawing(table);
  ColumnContext& region = Prepared(drawing.section());
  GetDetectionItems(region.job()).push_back({region.box, 1, CJXQDFLR_DetectedBox::kRuledTable});
  EXPECT_TRUE(InnerTableCellsOver(region, region.lines[1].extent).empty()) << "it was found by its looks";
}

// ---- Rows

TEST(TextTableRow, IsJudgedForEachTable) {
  TestRegion drawing({"Region     first     second", "North      12        15", "South      7         181"});
  ColumnContext& region = Prepared(drawing.section());
  const auto table = BuildBorderlessTable(region, Along(region.box, Axis::Y));
  ASSERT_TRUE(table);
  TextTable other = *table;
  other.columns = {{0, 1}};
  // A copy carries the number of its original, while BuildBorderlessTable gives each table it
  // returns a number of its own.
  ++other.number;
  const TextTableRow& row = GetContextCommonANAData(region).rows[1];
  EXPECT_TRUE(IsLineTableRow(row, table->columns, *table));
  EXPECT_FALSE(IsLineTableRow(row, other.columns, other));
  // Asked once more after the other table, so that an answer left over from that one would show.
  EXPECT_TRUE(IsLineTableRow(row, table->columns, *table));
}

TEST(TextTableRow, ReachesForItsNeighbours) {
  ColumnTextLine line;
  TextTableRow row;
  row.line = &line;
  row.extent = {100, 110};
  // The row points to the line, so a new font size takes effect in each round. For size 10 the
  // reach is 2.75 times the size; for size 4 that would be 11, but 20 is expected, so small text
  // still reaches far enough.
  for (const auto& [size, reach] : {std::pair(10.0f, 27.5f), std::pair(4.0f, 20.0f)}) {
    line.font_size = size;
    EXPECT_FLOAT_EQ(RowProbeBeyond(row, Neighbour::kBefore).hi, 110 + reach);
    EXPECT_FLOAT_EQ(RowProbeBeyond(row, Neighbour::kAfter).lo, 100 - reach);
  }
}

TEST(TextTableRow, CountsGapsThatMeetOneSeparator) {
  TextTable table;
  table.separators = {{0, 1}, {20, 22}, {24, 26}, {40, 60}, {99, 100}};
  // The ranges are phrases, and the blanks between them are what counts. 19..23 meets just 20..22,
  // and 40..60 meets just the separator of the same place, which makes two.
  EXPECT_EQ(CountSingleSeparatorGaps({{1, 19}, {23, 40}, {60, 99}}, table), 2);
  EXPECT_EQ(CountSingleSeparatorGaps({{1, 19}, {27, 99}}, table), 0) << "two in one gap";
  // The blanks 42..44 and 50..55 both meet 40..60, which counts for the first of them.
  EXPECT_EQ(CountSingleSeparatorGaps({{1, 42}, {44, 50}, {55, 99}}, table), 1) << "one in two gaps";
}

TEST(PhrasesAndColumns, HeadingsStandOverTwoColumns) {
  // The first two columns span 0..60 with their centre at 30, and both phrases that pass are
  // centred there.
  const CJXQDFLR_RangeList columns = {{0, 20}, {40, 60}, {80, 100}};
  EXPECT_TRUE(IsPhraseCentredOnColumnPair(columns, {15, 45}, 2));
  EXPECT_TRUE(IsPhraseCentredOnColumnPair(columns, {25, 35}, 2)) << "it stands over the blank";
  EXPECT_FALSE(IsPhraseCentredOnColumnPair(columns, {10, 90}, 2)) << "over three";
  EXPECT_FALSE(IsPhraseCentredOnColumnPair(columns, {2, 18}, 2)) << "over one";
}

}  // namespace
}  // namespace layout::ColumnSplit
