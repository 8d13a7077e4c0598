/*
 * Checks the questions about spaces, and the measures behind them, on small pages drawn in code.
 * Text and boxes are placed by coordinates or as rows of characters, Prepared turns the page into
 * a context with lines, and the tests then ask about a gap of those lines. Several cases run in
 * every edition, and many change one thing between a yes and a no.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;
using test::TestPage;
using test::TestRegion;

struct PlacedText {
  std::string_view text;
  test::TextStyle style;
};

// Of the first line's first space.
bool IsFirstSpace(SpaceKind kind, TestPage& page) {
  // A line with a single item has no space 0, and the answer is then no.
  ColumnContext& region = Prepared(page);
  return TestInlineGapAt(region, region.lines.at(0), 0, kind);
}

TEST(InlineSpace, IsOfTheKindThatItsTextsShow) {
  struct Case {
    const char* what;
    SpaceKind kind;
    bool expected;
    std::vector<PlacedText> texts;
  };
  // Texts are painted in the order listed. That is why the lower line stands between "left" and
  // "right" in the second case: the two words keep their places but no longer follow each other.
  const Case cases[] = {
      {"one after the other", SpaceKind::kReadsOn, true, {{"left", {.x = 10}}, {"right", {.x = 80}}}},
      {"another line between",
       SpaceKind::kReadsOn,
       false,
       {{"left", {.x = 10}},
        {"below", {.x = 10, .y = -20}},
        {"below", {.x = 80, .y = -20}},
        {"right", {.x = 80}}}},

      {"a larger word", SpaceKind::kFontChange, true, {{"Big", {.x = 10, .size = 14}}, {"small", {.x = 80}}}},
      {"hardly larger",
       SpaceKind::kFontChange,
       false,
       {{"Big", {.x = 10, .size = 10.8f}}, {"small", {.x = 80}}}},
      {"a turned word", SpaceKind::kTurnedText, true, {{"up", {.x = 20, .angle = 90}}, {"right", {.x = 80}}}},
      {"a slanted word",
       SpaceKind::kTurnedText,
       false,
       {{"up", {.x = 10, .angle = -3}}, {"right", {.x = 80}}}},

      {"a narrow blank", SpaceKind::kSameText, true, {{"one", {.x = 10}}, {"two", {.x = 29}}}},
      {"a wide one", SpaceKind::kSameText, false, {{"one", {.x = 10}}, {"two", {.x = 60}}}},
      {"a wide one before brackets", SpaceKind::kSameText, true, {{"one", {.x = 10}}, {"(two)", {.x = 60}}}},
      {"several brackets", SpaceKind::kSameText, false, {{"one", {.x = 10}}, {"(2)(3)", {.x = 60}}}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(300, 300, edition);
      // Taken by value, so that raising it by 100 leaves the table unchanged for the next edition.
      // The shift keeps a text at -20 on the page, at 80.
      for (PlacedText text : c.texts) {
        text.style.y += 100;
        page.Text(text.text, text.style);
      }
      EXPECT_EQ(IsFirstSpace(c.kind, page), c.expected);
    }
  }
}

// Letters far apart, painted from the last to the first as some programs do.
TEST(InlineSpace, BelongsToAHeadingThatWasSpacedOut) {
  // The letters stand 30 apart. With 6 added, D moves from 100 to 106 and the last step becomes
  // 36. A and B stay where they were, yet the space between them is no longer part of one text, so
  // the answer depends on the whole row.
  for (const float uneven : {0.0f, 6.0f}) {
    TestPage page(300, 100);
    page.Text("D", {.x = 100 + uneven, .y = 50, .size = 14});
    page.Text("C", {.x = 70, .y = 50, .size = 14});
    page.Text("B", {.x = 40, .y = 50, .size = 14});
    page.Text("A", {.x = 10, .y = 50, .size = 14});
    EXPECT_EQ(IsFirstSpace(SpaceKind::kSameText, page), uneven == 0);
  }
}

TEST(InlineSpace, PartsShadedCells) {
  // Two shades leave 60 to 75 free between the words, while the single one runs from 8 to 150 and
  // covers the space. Both are 44 to 64 high, enough to take in the line at 50.
  for (const bool with_gap : {true, false}) {
    TestPage page(300, 100);
    const test::PathStyle shade{.fill = 0xCCCCCC};
    page.Box({8, with_gap ? 60.0f : 150.0f, 44, 64}, shade);
    if (with_gap) page.Box({75, 150, 44, 64}, shade);
    page.Text("left", {.x = 10, .y = 50});
    page.Text("right", {.x = 80, .y = 50});
    EXPECT_EQ(IsFirstSpace(SpaceKind::kPartsTexts, page), with_gap);
  }
}

// "Table 1" over a rule, and its unit beside it.
TEST(InlineSpace, PartsTheNameOfATableFromItsUnit) {
  for (const Edition edition : kEditions) {
    // The baseline is at 100, so the rule runs below the text at 95 and above it at 110, and just
    // the lower one parts the texts. It ends at x = 100, well before the unit at 150.
    for (const float rule_y : {95.0f, 110.0f}) {
      SCOPED_TRACE(rule_y);
      TestPage page(300, 200, edition);
      page.Text("Table 1", {.x = 10, .y = 100});
      page.Text("in euros", {.x = 150, .y = 100});
      page.Text("more text below it all", {.x = 10, .y = 60});
      page.Box({10, 100, rule_y, rule_y + 0.5f}, {.fill = 0x000000});
      ColumnContext& region = Prepared(page);
      // Makes sure that name and unit share one line before its space is asked about.
      ASSERT_EQ(region.lines.size(), 2u);
      EXPECT_EQ(TestInlineGapAt(region, region.lines[0], 0, SpaceKind::kPartsTexts), rule_y < 100);
    }
  }
}

TEST(LineBreaks, AreFoundByPlace) {
  TestRegion drawing({
      "one    two    three",
      "four   five   six  ",
      "this line runs on  ",
  });
  ColumnContext& region = Prepared(drawing.section());
  const ColumnTextLine& top = region.lines[0];
  const CJXQDFLR_FloatRange all = region.box.Vertical();
  const CJXQDFLR_FloatRange middle = top.items[1].extent;

  // Two of the three lines break at the gap after "one"; the third has text there. That makes a
  // share of 2/3, and the gap is not clean over the whole region.
  const LineBreaks at_first = CollectFirstLineGapsAtProbe(region, top.item_ranges.GapAt(0), all);
  EXPECT_EQ(at_first.pairs.size(), 2);
  EXPECT_FLOAT_EQ(at_first.Share(), 2.0f / 3);
  EXPECT_FALSE(IsGapCleanAcrossLines(region, all, top.item_ranges.GapAt(0))) << "a line runs through";

  // A probe over the word in the middle meets the gaps on both sides.
  const CJXQDFLR_FloatRange wide = middle.Inflated(3, 3);
  EXPECT_EQ(CollectLineGapsAtProbe(region, wide, {}, top.extent, /*first=*/true)[0].index, 0);
  EXPECT_EQ(CollectLineGapsAtProbe(region, wide, {}, top.extent, /*first=*/false)[0].index, 1);
  EXPECT_EQ(CollectLineGapsAtProbe(region, wide, middle.United(top.items[2].extent), top.extent)[0].index, 1)
      << "both items must meet the span";
  EXPECT_TRUE(CollectLineGapsAtProbe(region, middle, {}, top.extent).empty()) << "it only touches them";
}

// They are remembered while bands grow line by line, and others are asked about in between.
TEST(LineBreaks, OfLongBandsAreThoseOfTheirLines) {
  // Rows 0, 3, 6 and so on run through without the wide gap, so a band is expected to give back
  // its other rows. Rows 0 to 19, for example, hold seven of these and leave 13.
  std::vector<std::string_view> drawing(40, "one    two");
  for (size_t i = 0; i < drawing.size(); i += 3) drawing[i] = "it runs on";
  TestRegion region_drawing(drawing);
  ColumnContext& region = Prepared(region_drawing.section());
  ASSERT_EQ(region.lines.size(), drawing.size());
  // Taken from row 1, since row 0 is one of those that run on.
  const CJXQDFLR_FloatRange probe = region.lines[1].item_ranges.GapAt(0);
  // The bands grow, shrink, start later and return to the beginning, so an answer remembered for
  // one band would show up as wrong rows in the next if it were reused unchanged.
  for (const CJXQDFLR_IntRange band : std::vector<CJXQDFLR_IntRange>{
           {0, 20}, {0, 21}, {0, 33}, {0, 18}, {5, 33}, {5, 40}, {2, 30}, {0, 40}}) {
    std::vector<int> expected, found;
    for (int i = band.begin; i < band.end; ++i) {
      if (i % 3 != 0) expected.push_back(i);
    }
    // The extents of the first and last line span the band. The end of the index range is
    // exclusive, hence the - 1.
    const CJXQDFLR_FloatRange rows =
        region.lines[band.begin].extent.United(region.lines[band.end - 1].extent);
    for (const LineGapPair& pair : CollectLineGapsAtProbe(region, probe, {}, rows)) {
      found.push_back(pair.line->index);
    }
    EXPECT_EQ(found, expected) << band.begin << "-" << band.end;
  }
}

TEST(LineBreaks, ShowTwoColumnsByTheOrderOfPainting) {
  const std::vector<std::string_view> drawing = {"one    two", "three  four"};
  // The words stand in the same places both times. Painted line by line, each pair is joined and
  // the shares are 1; painted column by column, none is and they are 0.
  for (const PaintingOrder order : {PaintingOrder::kLineByLine, PaintingOrder::kColumnByColumn}) {
    TestRegion region_drawing(drawing, {.order = order});
    ColumnContext& region = Prepared(region_drawing.section());
    // The second row has the narrower gap, and it lies within that of the first row, so both lines
    // are free there.
    const CJXQDFLR_FloatRange gap = region.lines[1].item_ranges.GapAt(0);
    const bool are_columns = order == PaintingOrder::kColumnByColumn;
    EXPECT_EQ(IsGapCleanAcrossLines(region, region.box.Vertical(), gap), are_columns);
    EXPECT_EQ(FlowJoinedPairRatio(region, gap, region.box.Vertical(), false).Share(), are_columns ? 0 : 1);
    EXPECT_EQ(SubBlockSuccessionRatio(region, gap, region.box.Vertical()).Share(), are_columns ? 0 : 1);
  }
}

TEST(LineEdges, AlignWithAPlace) {
  TestRegion drawing({
      "one   1.00",
      "two   2.00",
      "six  10.00",
  });
  ColumnContext& region = Prepared(drawing.section());
  const CJXQDFLR_FloatRange all = region.box.Vertical();
  // The widest number is the reference. The two shorter ones start one character later and end at
  // the same place, so all three match by their ends but just the reference itself by its start or
  // centre.
  const CJXQDFLR_FloatRange numbers = region.lines[2].items[1].extent;
  struct Case {
    Align edge;
    int matched;
  };
  for (const Case& c : {Case{Align::Starts, 1},
                        {Align::Ends, 3},
                        {Align::StartsOrEnds, 3},
                        {Align::StartsAndEnds, 1},
                        {Align::Centres, 1}}) {
    // The tolerance of 2 is less than half a character here, which is how far the centres are
    // apart.
    const MatchCount count = LineEdgeAlignRatio(region, numbers, all, c.edge, 2);
    EXPECT_EQ(count.matched, c.matched) << static_cast<int>(c.edge);
    EXPECT_EQ(count.total, 3);
  }
  // One unit of slack on each side still leaves the ends aligned.
  EXPECT_TRUE(AreLineEdgesAligned(region, numbers.Inflated(1, 1), all, ClipToPhraseSegments, Align::Ends));
}

TEST(SpaceTests, KnowTextsThatStandBesideAGap) {
  EXPECT_TRUE(IsShortSurnameText(u"王小明"));
  EXPECT_FALSE(IsShortSurnameText(u"王小明先生"));
  // A single caption is not enough, and one text that is no caption spoils the list.
  const std::vector<CJXQ_WideString> captions = {u"图1", u"表2"}, one = {u"图1"}, other = {u"图1", u"x"};
  EXPECT_TRUE(AreTableFigureCaptions(captions));
  EXPECT_FALSE(AreTableFigureCaptions(one));
  EXPECT_FALSE(AreTableFigureCaptions(other));
  // Labels may be mixed with other text: two among three pass, one among two does not.
  const std::vector<CJXQ_WideString> labels = {u"姓名：", u"电话：", u"x"}, too_few = {u"姓名：", u"x"};
  EXPECT_TRUE(HasFormLabelPrefixes(labels, Edition::Full));
  EXPECT_FALSE(HasFormLabelPrefixes(too_few, Edition::Full));
}

}  // namespace
}  // namespace layout::ColumnSplit
