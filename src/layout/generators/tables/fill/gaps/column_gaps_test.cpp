// Where is the gap between columns, or between rows?

#include <gmock/gmock.h>

#include "layout/generators/tables/fill/gaps/breaking_gaps.h"
#include "layout/generators/tables/fill/gaps/bridged_columns.h"
#include "layout/generators/tables/fill/gaps/dates_as_header.h"
#include "layout/generators/tables/fill/gaps/first_column.h"
#include "layout/generators/tables/fill/gaps/outer_gap.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/gaps/row_gap.h"
#include "layout/generators/tables/fill/gaps/two_column_gap.h"
#include "layout/generators/tables/fill/measure/element_lines.h"
#include "testing/test_page.h"
#include "testing/typed_rows.h"

namespace layout {
namespace {

using Gap = CJXQDFLR_FloatRange;
using List = CJXQDFLR_RangeList;

// Characters are 10 wide.
std::vector<TableGridBand> RowsOf(const std::vector<List>& lists) {
  // Each list gets one band typed as "x", whose extents across the line are then replaced by the
  // list. What else the band holds, such as its extents along the page, still comes from the typed
  // letter, so only tests that ask about columns can use it.
  std::vector<TableGridBand> rows = test::TypedRows(std::vector<std::string_view>(lists.size(), "x"));
  for (size_t i = 0; i < lists.size(); ++i) rows[i].cross_extents = lists[i];
  return rows;
}

// Copied into a plain vector so that EXPECT_EQ compares piece by piece.
std::vector<Gap> RangesOf(const List& list) { return {list.begin(), list.end()}; }

TEST(TwoColumnGap, LinesAgreeButForTwo) {
  // The gap expected is what stays blank in all lines together. `apart` leaves 30 to 50 free and
  // `across` 45 to 50, so one line across among five still gives 45 to 50; three among six are too
  // many to pass over.
  const List apart{{0, 30}, {50, 100}}, across{{0, 45}, {50, 100}};
  // Shared by these three is only 40 to 45: `near` begins its gap at 33, `nearer` ends it at 45,
  // and `tight` begins at 40. The last header has a piece that ends at 40, just where this gap
  // begins, and that is enough to refuse it.
  const List near{{0, 33}, {50, 100}}, nearer{{0, 30}, {45, 100}}, tight{{0, 40}, {45, 100}};
  struct Case {
    const char* what;
    std::vector<List> rows, header;
    std::optional<Gap> gap;
  };
  const Case cases[] = {
      {"one line across", {apart, apart, apart, apart, across}, {}, Gap{45, 50}},
      {"three lines", {apart, apart, apart, across, across, across}, {}, std::nullopt},
      {"a clear gap is found elsewhere", {apart, apart, apart, apart}, {}, std::nullopt},
      {"a narrow gap needs a header", {near, near, nearer, nearer, tight}, {}, std::nullopt},
      {"and has one", {near, near, nearer, nearer, tight}, {{{0, 20}, {60, 90}}}, Gap{40, 45}},
      {"the header stands in it", {near, near, nearer, nearer, tight}, {{{0, 40}, {60, 90}}}, std::nullopt},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(FindColumnGapByLines(RowsOf(c.rows), RowsOf(c.header)), c.gap);
  }
}

TEST(TwoColumnGap, TheHeaderShowsWhereToLook) {
  // Together the rows leave two gaps, 45 to 50 and 73 to 75. The title from 60 to 90 lies over the
  // second, so the first is the answer. A title from 10 to 90 lies over both and decides nothing,
  // and neither does a missing header.
  const List first{{0, 30}, {50, 73}, {75, 100}};
  const std::vector<TableGridBand> rows = RowsOf({first, first, first, {{0, 45}, {50, 73}, {75, 100}}});
  const List title{{60, 90}}, far_left{{10, 90}};
  EXPECT_EQ(FindColumnGapByHeader(rows, RowsOf({title})), (Gap{45, 50}));
  EXPECT_EQ(FindColumnGapByHeader(rows, RowsOf({far_left})), std::nullopt);
  EXPECT_EQ(FindColumnGapByHeader(rows, {}), std::nullopt);
}

TEST(RowGap, ColumnsTellWhichLinesAreOneRow) {
  // The gaps of `even` are all 4 wide, so width cannot choose among them. In `one_wide` the middle
  // gap is 9 wide, from 24 to 33, between two of 4.
  const List even{{0, 10}, {14, 24}, {28, 38}, {42, 52}}, one_wide{{0, 10}, {14, 24}, {33, 43}, {47, 57}};
  // The blank of `two_lines` runs from 17 to 35. Of the gaps of `even` only 24 to 28 lies inside
  // it; the other two are covered by its lines. `one_line` has no blank and so cannot point at a
  // gap.
  const List two_lines{{7, 17}, {35, 45}}, one_line{{0, 52}}, beside_gaps{{11, 13}, {25, 27}, {39, 41}};
  struct Case {
    const char* what;
    List table;
    std::vector<List> columns;
    Gap window;
    std::optional<Gap> gap;
  };
  // The window limits which gaps may be chosen: 9 to 15 holds just the gap from 10 to 14, while 1
  // to 9 ends before it. From 9 to 43 all three gaps of `even` are candidates, and a column after
  // the first has to decide.
  const Case cases[] = {
      {"only one gap", even, {}, {9, 15}, Gap{10, 14}},
      {"none", even, {}, {1, 9}, std::nullopt},
      {"one is clearly wider", one_wide, {}, {9, 48}, Gap{24, 33}},
      {"the first column has no vote", even, {two_lines}, {9, 43}, std::nullopt},
      {"another column has two lines", even, {one_line, two_lines}, {9, 43}, Gap{24, 28}},
      {"it has none", even, {two_lines, one_line}, {9, 43}, std::nullopt},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Both typed lines begin equally far left, so the text gives no hint and the extents alone
    // decide. There must be one set of lines for each column.
    const std::vector<TextRows> lines(c.columns.size(), test::TypedRows({"a", "b"}));
    EXPECT_EQ(SelectSeparatorGap({lines, c.columns, c.table, /*character=*/3, /*line_gap=*/4}, c.window),
              c.gap);
  }
}

// A line that begins further left than the one above it begins a row.
TEST(RowGap, IndentedLinesGoOnInTheirRow) {
  // Only "Nut, made" begins further left than the line above it, so the gap above it is the one
  // expected. "of brass" is indented and stays with it.
  const TextRows description = test::TypedRows({"      of iron", "Nut, made", "      of brass"});
  const List lines = UniteExtents(description, &TableGridBand::along_extents);
  // The description is put second because the first column has no vote; the first is left without
  // text.
  const std::vector<TextRows> rows{{}, description};
  const std::vector<List> columns{lines, lines};
  EXPECT_EQ(SelectSeparatorGap({rows, columns, lines, /*character=*/12, /*line_gap=*/8}, {950, 990}),
            lines.GapAt(1));
}

TEST(OuterGap, BlankLinesConfirmNarrowOnes) {
  // Before the first column, which begins at 55, only the gap from 20 to 26 lies wholly outside.
  // The one from 50 to 60 reaches into the column. After 120, where the columns end, there is no
  // content and so no gap.
  const List content{{0, 20}, {26, 50}, {60, 80}, {100, 120}}, columns{{55, 85}, {95, 120}};
  const auto rows = [](int with_blank) {
    std::vector<List> lists(10, List{{0, 120}});
    // A blank from 10 to 35 holds the whole gap from 20 to 26; the remaining rows run across it.
    for (int i = 0; i < with_blank; ++i) lists[i] = {{0, 10}, {35, 120}};
    return RowsOf(lists);
  };
  // The gap is 6 wide, which suffices for a size of 6 without asking any rows. For a size of 10
  // the rows must confirm it: three blank ones of ten do, two do not. Even ten do not help on the
  // side that has no gap.
  EXPECT_EQ(FindOuterSeparatorGap({}, content, columns, Beside::kBefore, 6), (Gap{20, 26}));
  EXPECT_EQ(FindOuterSeparatorGap(rows(3), content, columns, Beside::kBefore, 10), (Gap{20, 26}));
  EXPECT_EQ(FindOuterSeparatorGap(rows(2), content, columns, Beside::kBefore, 10), std::nullopt);
  EXPECT_EQ(FindOuterSeparatorGap(rows(10), content, columns, Beside::kAfter, 6), std::nullopt);
}

// Lines of text as they are typed, each 6 by 12.
struct TypedText {
  explicit TypedText(const std::vector<std::string_view>& lines) : page(400, 300) {
    // Lowered by 12 before each line is typed, so the first one stands at 188 and the order from
    // top to bottom is that of the strings. The bands can be built only after all lines are on the
    // page.
    float y = 200;
    for (const std::string_view line : lines) page.Typewriter({line}, {.x = 20, .y = y -= 12, .size = 10});
    rows = BuildRowBandsFromElements(page.Elements());
  }
  // Closes gaps narrower than one character, so the small spaces between letters do not make
  // columns.
  List Columns() const { return WithoutGapsBelow(UniteExtents(rows), 6); }
  GapRegion Region() const { return {rows, {0, 400, 0, 300}, /*character=*/6, /*size=*/6}; }

  test::TestPage page;
  std::vector<TableGridBand> rows;
};

TEST(BreakingGaps, ColumnsWithOtherRowsNeedALine) {
  // The first column has text in the first and third line, the other two in all three. Its rows
  // therefore differ from theirs, and only the gap beside it is reported, not the one between Item
  // and Price.
  const TypedText table({"Order 4711    Item     Price",  //
                         "              Bolt        12",  //
                         "by post       Nut          7"});
  const List columns = table.Columns();
  // The gap looked up next exists only if the columns were found, so the test must stop here
  // otherwise.
  ASSERT_EQ(columns.Count(), 3);
  EXPECT_EQ(RangesOf(CollectRowBreakingColumnGaps(table.Region(), columns, columns)),
            std::vector{columns.GapAt(0)});
  // With a single line there are no other rows to differ from, and no gap is reported.
  const TypedText line({"Order 4711    Item     Price"});
  EXPECT_TRUE(CollectRowBreakingColumnGaps(line.Region(), line.Columns(), line.Columns()).IsEmpty());
}

TEST(BreakingGaps, ACandidateStandsAloneAmongWords) {
  struct Case {
    std::string_view line;
    bool is_isolated;
  };
  // In the first line one wide blank stands between words with single spaces; in the second all
  // blanks are equally wide, so the middle one is nothing special.
  for (const Case& c : {Case{"aaa bbb      ccc ddd", true}, {"a      b      c      d", false}}) {
    SCOPED_TRACE(c.line);
    const TypedText table({c.line});
    const List words = table.Columns(), columns{{0, 100}, {101, 200}}, taken{{0, 1}};
    // Half the number of gaps, rounded down, is the middle one: of three gaps, the one at index 1.
    const Gap blank = words.GapAt(words.GapCount() / 2);
    // The sliver from 2 to 4 is offered too; it lies left of the text, which begins at 20. Even so
    // no more than one gap may come back, and in the second case none, so what is `taken` is not
    // returned either.
    const auto found = CollectIsolatedCandidateGaps(table.Region(), taken, columns, {{0, {blank, {2, 4}}}});
    ASSERT_TRUE(found);
    EXPECT_EQ(found->Count(), c.is_isolated ? 1 : 0);
    // The candidate runs past 200, where the last column ends. That gives no list at all, which
    // differs from the empty list for candidates that merely fail to stand alone.
    EXPECT_FALSE(CollectIsolatedCandidateGaps(table.Region(), taken, columns, {{0, {{190, 210}}}}))
        << "outside its columns";
  }
}

TEST(DatesAsHeader, ColumnsAreLedAroundTheDates) {
  // The gaps in the titles are six and five characters wide, 36 and 30, well above the 12 below
  // which they are closed for a size of 6. Neither year reaches into them, so three columns
  // remain.
  const TypedText table({"Assets      Group     Company",  //
                         "            2018      2019   "});
  const std::optional<List> columns = BuildColumnsFromDateRow(table.rows, 6);
  ASSERT_TRUE(columns);
  EXPECT_EQ(columns->Count(), 3);
  // One cell that is not a date spoils the whole line, though it stands where a year stood.
  const TypedText total({"Assets      Group     Company",  //
                         "            2018      Total  "});
  EXPECT_FALSE(BuildColumnsFromDateRow(total.rows, 6));
}

TEST(FirstColumn, OtherLinesCorrectIt) {
  {
    // A title over two columns is divided at a known separator.
    const std::vector<List> raw{{{0, 100}, {150, 220}, {230, 300}}, {{0, 100}, {150, 200}, {250, 300}}};
    std::vector<List> bridged{{{0, 100}, {150, 300}}, raw[1]};
    // The gap from 220 to 230 was closed in the title, but it lies inside the known separator from
    // 210 to 240, so the title gets its raw pieces back.
    EXPECT_TRUE(SplitFirstListByDenserRow({{0, 110}, {140, 210}, {240, 300}}, raw, bridged, 5));
    EXPECT_EQ(RangesOf(bridged[0]), RangesOf(raw[0]));
  }
  {
    // Titles leave out the first columns.
    std::vector<List> bridged{{{100, 200}, {210, 300}}, {{0, 40}, {50, 90}, {100, 200}, {210, 300}}};
    // Kept as a copy because the call changes `bridged`, and the result is compared with the
    // second line as it was.
    const std::vector<List> raw = bridged;
    // The first line begins at 100 and agrees with the second from there on, so it takes over the
    // pieces from 0 to 40 and from 50 to 90.
    EXPECT_TRUE(ExtendFirstListByDenserRow({{0, 300}}, raw, bridged, 5));
    EXPECT_EQ(RangesOf(bridged[0]), RangesOf(raw[1]));
  }
  {
    // Another line has other gaps there.
    std::vector<List> bridged{
        {{100, 200}, {210, 300}}, {{0, 40}, {50, 90}, {100, 200}, {210, 300}}, {{0, 70}, {80, 300}}};
    // The third line covers the gap from 40 to 50 and has its own from 70 to 80, inside a piece of
    // the second. With such a contradiction the first line must stay as it is.
    EXPECT_FALSE(ExtendFirstListDownward(bridged, 1, 5));
    EXPECT_EQ(bridged[0].Count(), 2);
  }
  {
    const std::vector<List> raw{{{0, 100}, {200, 300}}, {{0, 140}, {160, 300}}};
    std::vector<List> bridged{raw[0], {{0, 300}}};
    // False speaks of the first line only and does not mean that nothing changed: the second one
    // is opened again at 140 to 160, around the known separator from 145 to 155.
    EXPECT_FALSE(ExtendFirstListByDenserRow({{0, 145}, {155, 300}}, raw, bridged, 5));
    EXPECT_EQ(RangesOf(bridged[1]), RangesOf(raw[1])) << "it no longer runs across the gap";
  }
}

TEST(BridgedColumns, ATitleOverTheGapJoinsWhatIsBelow) {
  struct Case {
    const char* what;
    std::vector<std::string_view> header, body;
    int columns;
  };
  const Case cases[] = {
      {"a year over two columns", {"      2019      ", "Jan          Jul"}, {"12            30"}, 1},
      {"titles over both", {"Jan          Jul"}, {"12            30"}, 2},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const TypedText header(c.header), body(c.body);
    // The union of header and body goes in and is changed in place. In the first case it has three
    // pieces, Jan, 2019 and Jul, and the year stands in the middle of the gap between 12 and 30,
    // so all of them become one.
    List top = header.Columns(), columns = top;
    columns.AddAll(body.Columns());
    const CJXQDFLR_Rect box{0, 400, 0, 300};
    MergeColumnsAcrossUnconfirmedGaps(header.rows, box, top, body.Columns(), columns, 6);
    EXPECT_EQ(columns.Count(), c.columns);
  }
  // Without a place for the header only what is centred counts.
  List columns{{0, 20}, {55, 65}, {100, 120}}, aside{{0, 20}, {35, 45}, {100, 120}};
  // The middle piece plays the header and the outer two the body, whose gap from 20 to 100 has its
  // middle at 60. The piece from 55 to 65 is centred there and joins all three; the one from 35 to
  // 45 is not, and nothing is merged.
  for (List* const list : {&columns, &aside})
    MergeColumnsAcrossUnconfirmedGaps({}, {}, {{(*list).At(1)}}, {{0, 20}, {100, 120}}, *list, 6);
  EXPECT_EQ(columns.Count(), 1);
  EXPECT_EQ(aside.Count(), 3);
}

}  // namespace
}  // namespace layout
