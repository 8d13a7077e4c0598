#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/rules/band_selections.h"
#include "layout/columnsplit/rules/rule_band.h"
#include "layout/columnsplit/rules/rule_cuts.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;

// A sign for each band in reading order: '-' for a rule that parts, '(' and ')' for the sides of a frame, '+'
// for what is inside it, 't' for one that belongs to text.
std::string Kinds(ColumnContext& region, Axis axis) {
  std::string kinds;
  for (const RuleBand& band : GetContextBlockList(region, axis)) {
    kinds += "?-()+t"[static_cast<int>(band.kind)];
  }
  return kinds;
}

// The rule is one of them.
size_t CountSections(ColumnContext& region, Axis axis) {
  const std::optional<ColumnCut> cut = SplitArtifactByPatterns(region, axis);
  const std::optional<ElementGroups> groups = cut ? cut->Groups(region, region.elements) : std::nullopt;
  if (!groups) return 1;
  size_t elements = 0;
  for (const ElementList& group : *groups) elements += group.size();
  EXPECT_EQ(elements, region.elements.size()) << "nothing is lost";
  return groups->size();
}

TEST(RuleBands, TellWhatRulesDo) {
  struct Case {
    const char* what;
    const char *upright, *level;
    size_t columns, rows;  // into which the region is cut there
    std::vector<std::string_view> drawing;
  };
  const Case cases[] = {
      {"between columns",
       "-",
       "",
       3,
       1,
       {"left column has lines    |  right column has some", "and more lines and then  |  lines, too, which",
        "some lines more, until   |  at the same heights as",
        "it comes to its end      |  those on the left"}},
      {"a grid",
       "(+)",
       "(+)",
       1,
       1,
       {"+--------+--------+", "|  Name  |  2021  |", "+--------+--------+", "|  Anna  |  1234  |",
        "+--------+--------+"}},
      {"between articles",
       "",
       "-",
       1,
       3,
       {"The last line of the first article is short.", "", "",
        "--------------------------------------------------------------------", "", "",
        "The second one begins here, with lines that are as long as the rule",
        "and go on for some more words."}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      test::TestRegion drawn(c.drawing, {.edition = edition});
      ColumnContext& region = Prepared(drawn.section());
      EXPECT_EQ(Kinds(region, Axis::X), c.upright);
      EXPECT_EQ(Kinds(region, Axis::Y), c.level);
      EXPECT_EQ(CountSections(region, Axis::X), c.columns);
      EXPECT_EQ(CountSections(region, Axis::Y), c.rows);
    }
  }
}

// The strokes of vertical text stand at the right, which is above its lines.
TEST(RuleBands, StrokesBelongToTheFirstColumnOfVerticalText) {
  for (const Edition edition : kEditions) {
    for (const bool is_stroke : {true, false}) {
      test::TestPage page(400, 200, edition);
      for (const float x : {150.0f, 130.0f, 110.0f})
        page.Ideographs(u"日本語文章日本語文章", {.x = x, .y = 190, .size = 12}, /*vertical=*/true);
      page.Line({157.5f, is_stroke ? 150.0f : 188.0f}, {157.5f, 74}, 0.5f);
      EXPECT_EQ(Kinds(Prepared(page), Axis::Y), is_stroke ? "t" : "-");
    }
  }
}

// The nearer a rule stands to the heading above it, the more it belongs to that.
TEST(RuleBands, BelongToTheHeadingThatTheyUnderline) {
  for (const Edition edition : kEditions) {
    for (const float distance : {3.0f, 20.0f}) {
      SCOPED_TRACE(distance);
      test::TestPage page(400, 200, edition);
      page.Text("A heading of some words", {.x = 10, .y = 150});
      page.Line({10, 150 - distance}, {125, 150 - distance});
      for (const float y : {110.0f, 98.0f, 86.0f}) {
        page.Text("The text below has lines that are all longer than the heading", {.x = 10, .y = y});
      }
      ColumnContext& region = Prepared(page);
      EXPECT_EQ(Kinds(region, Axis::Y), distance < 10 ? "t" : "-");
      EXPECT_EQ(CountSections(region, Axis::Y), distance < 10 ? 1 : 3);
    }
  }
}

// Charts at the same height in two columns: the right axis is no side of the left column.
TEST(RuleBands, OnTheEdgeOfAColumnDoNotFrameItsNeighbor) {
  for (const float axis : {0.5f, -0.5f, -4.0f}) {  // from the edge of the text
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(axis);
      test::TestPage page(400, 300, edition);
      for (const float x : {10.0f, 210.0f}) {
        for (const float y : {260.0f, 248.0f, 236.0f, 224.0f, 70.0f, 58.0f, 46.0f, 34.0f}) {
          page.Text("The text of a column", {.x = x, .y = y});
        }
        page.Line({x + axis, 100}, {x + axis, 200});
      }
      ColumnContext& region = Prepared(page);
      const std::optional<ColumnCut> cut = SplitArtifactByPatterns(region, Axis::X);
      const std::optional<ElementGroups> groups = cut ? cut->Groups(region, region.elements) : std::nullopt;
      for (const ElementList& group : groups.value_or(ElementGroups())) {
        const CJXQDFLR_FloatRange extent = BoxOf(region, group).Horizontal();
        EXPECT_FALSE(extent.lo < 100 && extent.ContainsValue(210 + axis) && extent.hi < 220);
      }
    }
  }
}

// A box begins in a line of text: nothing can be cut there, but below it is a rule.
TEST(BandSelections, GoOnBehindASideInTextInTheLiteEdition) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 200, edition);
    page.Text("Some text", {.x = 10, .y = 150});
    ColumnContext& region = Prepared(page);
    std::vector<RuleBand> bands(2);
    for (RuleBand& band : bands) band.axis = Axis::Y;
    bands[0].kind = RuleBand::Kind::kFrameOpen;
    bands[0].is_content = true;
    bands[0].profile.InsertRange({10, 60});
    bands[1].kind = RuleBand::Kind::kPlain;
    bands[1].profile.InsertRange({10, 300});

    const BandSelection first = SelectBands(region, bands, BandPattern::kParallelToEnd);
    if (edition == Edition::Full) {
      EXPECT_TRUE(first.empty());
      continue;
    }
    EXPECT_EQ(first, BandSelection{&bands[0]});
    EXPECT_EQ(SelectBands(region, bands, BandPattern::kParallelToEnd), BandSelection{&bands[1]});
  }
}

// The bar with the title of a box goes with its rules, if it is as wide as these.
TEST(RuleCuts, TakeTheTitleBarAlong) {
  const struct {
    float wider;  // at either end
    Editions taken;
  } cases[] = {{0.3f, kBothEditions}, {0.8f, kFullOnly}, {3, {.full = false, .lite = false}}};
  const std::string rule(40, '_');
  for (const auto& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.wider);
      test::TestPage page(400, 300, edition);
      page.Text("The text before the box goes on for a while", {.x = 10, .y = 270});
      page.Box({50 - c.wider, 290 + c.wider, 195, 215}, {.fill = 0x8080FF});
      page.Text(rule, {.x = 50, .y = 200});
      page.Text("A text in the box that is short", {.x = 52, .y = 150});
      page.Text(rule, {.x = 50, .y = 100});
      page.Text("The text after the box goes on for a while", {.x = 10, .y = 40});
      const std::optional<ColumnCut> cut = SplitArtifactByPatterns(Prepared(page), Axis::Y);
      ASSERT_TRUE(cut && cut->strips.size() == 1);
      EXPECT_NEAR(cut->strips[0].extent.hi, c.taken[edition] ? 215 : 200, 1);
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
